/*
 * Holds the wording for two audiences: English descriptions, instructions and answers for the
 * agent, and Korean messages for the person. The functions among them put a value such as a name
 * or a size into the sentence. Limits named in these texts are enforced elsewhere, so a changed
 * limit needs a changed text as well.
 */
import { UI_CARD_SCRIPT_HOSTS } from '@pelmoria/contract'

/** What the tool "show_ui" answers to the agent. */
export const UI_MCP_COPY = {
  noTitle: 'title is empty',
  noHtml: 'html is empty',
  // Both numbers are given so that the agent can tell how much to cut: 200001 against 200000 means
  // one character too many.
  tooLarge: (size: number, limit: number) =>
    `the card is ${size} characters; the limit is ${limit}. Make it smaller.`,
  shown: 'Shown to the user above your reply.',
}

/**
 * The range in `height` repeats `MIN_HEIGHT` and `MAX_HEIGHT` of `toUiCard`, which moves a number
 * outside it to the nearer end instead of refusing it.
 */
export const SHOW_UI = {
  description:
    'Show the user an interactive card (HTML + CSS + JS in an isolated frame) in this conversation.',
  title: 'A short title shown above the card',
  html: 'Body HTML',
  css: 'CSS for the card',
  js: 'JavaScript run after the HTML is in place (classic script, no top-level await)',
  height: 'Starting height in px (80–1600); the card then sizes to its content',
}

/**
 * The script hosts are filled in from the contract when this module loads, so the agent reads the
 * same list that the contract exports. The size advised here is lower than the hard limit of
 * 200,000 characters in `toUiCard`.
 */
export const UI_INSTRUCTIONS = `Interactive answers in the pelmoria chat. Call show_ui when a small working screen helps more than prose: options side by side, a chart of numbers, a calculator or planner with controls, a step-through or adjustable explanation. Plain questions still get plain text.
- A card is self-contained: body HTML, CSS and a script that run in an isolated frame with no network requests, no storage and no access to the app. Libraries come only by script tags from ${UI_CARD_SCRIPT_HOSTS.join(', ')}. Images come from https: or data: addresses. Links, downloads, copy buttons, alert, confirm and prompt do nothing in a card: put addresses, and text to copy, into your reply.
- Style with the theme's CSS variables --fg, --muted, --border, --accent, --bg and --surface. The font is set already, and through the variables the card works in light and dark. Write visible words in the user's language.
- A button can offer a follow-up: pelmoria.send('…') puts that text into the user's message box, and the user presses send. Put the chosen values into the text, since the next turn sees nothing else from the card.
- Say so on the card when you made up its numbers. Keep it small, well under 150 KB. It shows in the conversation before your reply, so one or two lines about it are enough.
- A picture or video file on this PC shows in the chat itself (PC app, web and phone) when your reply holds it as a Markdown image with its full path: ![방 사진](C:/Users/me/Pictures/room.png). Use forward slashes, and angle brackets around a path with spaces or parentheses. Accepted are PNG, JPEG, WebP and GIF pictures and MP4, MOV and WebM videos up to 200 MB; a video plays when the person taps it. Such a file needs no card.`

/**
 * `workflowMode` and `codeMode` describe the input fields of the same names. The schema accepts
 * `codeMode` even though its text announces a refusal, so such a request still reaches the setter
 * and gets an answer.
 */
export const SESSION_MODES = {
  description:
    "Read this conversation's 워크플로 모드 and 코드 모드; with workflowMode, turn 워크플로 모드 on or off where the person set it to auto.",
  workflowMode: '워크플로 모드 on (true) or off (false) — only where the person set it to auto',
  codeMode: '코드 모드 cannot change inside a conversation: asking for a change is refused',
}

/**
 * These rules only inform the agent. The tool passes every change on to its setter, and the
 * refusals come from there.
 */
export const MODES_INSTRUCTIONS = `This conversation's modes, which the person picks beside the message box:
- 워크플로 모드 (Claude Code's ultracode: big work split into workflows of many parallel agents) is off, on or auto. Only under auto may you switch it, with session_modes {workflowMode: true|false}, and the switch applies at once. Turn it on for large work that splits into independent parallel parts, and off again once that part is done, since it uses far more of the person's usage limit. Leave it off for questions and small changes.
- 코드 모드 is fixed when the conversation starts: session_modes reports it and never changes it.
- session_modes without arguments reads both modes. A change is refused unless the setting is auto, and in any turn that did not come from this conversation's person (another conversation, a thread's task, a teammate's message, an automation).`

/** Texts for the person. */
export const TOOL_COPY = {
  // Also used when the whole input is not an object: a missing one is shown as "undefined".
  unknown: (tool: string) => `알 수 없는 도구예요 · ${tool}`,
}

/** Texts for the person about the tool servers that they add to the Claude program. */
export const MCP_COPY = {
  scope: '범위는 모든 프로젝트나 이 프로젝트만 골라요',
  transport: '연결 방식은 HTTP나 SSE만 돼요',
  name: '이름은 영문·숫자·-·_ 64자까지, 영문이나 숫자로 시작해요',
  reserved: (name: string) => `앱이 쓰는 이름이에요 · ${name}`,
  url: 'https:// 주소만 넣을 수 있어요 (이 PC 안의 서버는 http://localhost도 돼요)',
  // `why` is the Claude program's own output, from stderr or else stdout, cut to 300 characters by
  // the caller.
  refused: (why: string) => `Claude Code가 거절했어요 · ${why}`,
  // A login answers with this when no listed server of that name belongs to the given project or
  // to all projects.
  notRemote: (name: string) => `이 앱에서 로그인할 수 있는 원격 서버가 아니에요 · ${name}`,
  busy: (name: string) => `이미 로그인하는 중이에요 · ${name}`,
  notWeb: '서버가 준 로그인 주소가 웹 주소(https)가 아니어서 열지 않았어요',
  notConnected: (name: string) => `로그인한 뒤에도 연결하지 못했어요 · ${name}`,
  tooLate: '로그인을 마치지 못했어요 (5분이 지났어요). 다시 해 주세요',
}
