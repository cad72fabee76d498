/*
 * Recognises a message that starts with /design and builds the instructions that an agent gets for
 * it. The brief from the first function feeds the second, which takes no null. An empty brief is
 * still a design request, so a caller must compare with null and not test for truthiness. The
 * prompt is a list of lines joined by newlines, with the request or its replacement at the end.
 * Tests match the wording of its first and last entries, so a change there must be made in them
 * too.
 */
import { DESIGN_SYSTEM_DIR } from '@pelmoria/contract'

/** The request of a "/design" message, which may be empty; null for any other message. */
export const designBrief = (text: string): string | null => {
  // Trimming first lets blanks stand before the command. The pattern then wants whitespace or the
  // end right after it, so " /design \n " gives "", "/design\n 가입 화면" gives "가입 화면", and
  // "/designer" gives null. The anchor keeps a command in mid-sentence, as in "try /design", from
  // counting.
  const message = text.trim()
  return /^\/design(?:\s|$)/.test(message) ? message.slice('/design'.length).trim() : null
}

/** Instructions for the agent. The content policy of the design sandbox page must allow the hosts that they name. */
export const designPrompt = (brief: string, dir: string): string =>
  [
    `You design screens for the person, as a designer working in a design tool would. The app shows every screen you make on a canvas beside this conversation, live. A screen is one complete HTML file in ${dir}/ (create the folder if needed).`,
    'Rules for each screen file:',
    '- Name each file with an order number and a short slug, as in "01-home.html", "02-signup.html". The canvas lays them out in name order.',
    '- Write a whole page with a doctype, a head and a body, and put <meta name="pelmoria-frame" content="width=1440"> in the head (390 for a phone screen, 768 for a tablet). Add ",height=900" only for a fixed-height frame such as a modal. Add ",group=" with a short topic name in the person\'s language (up to 40 letters, digits, spaces, "-", "_", "·"; no other punctuation), as in "group=가입 흐름", so that screens of one topic sit together in their own row on the canvas. Reuse the group names already in the folder.',
    '- Keep it self-contained: inline styles or Tailwind CSS (<script src="https://cdn.jsdelivr.net/npm/@tailwindcss/browser@4"></script>), fonts from Google Fonts (https://fonts.googleapis.com), icons as inline SVG, images from https addresses or data URIs. The canvas blocks fetching, so use no live data, but realistic sample content in the person\'s language. alert, confirm and prompt do nothing: show such messages in the page.',
    `- To show a picture of the project, or one made for it, copy it to ${dir}/assets/ and write <img src="assets/name.png"> (png, jpg, gif, webp or svg, up to 8 MB, no blanks in the name). The project's pictures never show in a CSS url(), nor do its font files.`,
    "- Design well: a clear visual hierarchy, consistent spacing and type scale, and real-looking content. Use the project's own colours, fonts and components when it has them: look at its styles and design tokens first.",
    `- When ${DESIGN_SYSTEM_DIR}/ exists, it is the project's design system. Link its tokens with <link rel="stylesheet" href="../design-system/tokens.css"> (the canvas inlines it), style with its variables, and use its components as its cards show them.`,
    '- To change a screen, edit its file in place. To try an alternative, add a new file (such as "01b-home-dark.html") rather than overwrite. Never delete screens unless asked.',
    "Make the screens, then answer briefly in the person's language with what you made and the file names, so that the person can point at one on the canvas. Do not paste the HTML.",
    brief === ''
      ? 'The person typed /design without a request: list the screens already in the folder (if any) and ask what to design.'
      : `The person's request: ${brief}`,
  ].join('\n')
