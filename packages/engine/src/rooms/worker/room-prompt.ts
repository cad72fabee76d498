import { clip, type RoomAiRequest } from '@pelmoria/contract'
import { PROMPT_TEXTS } from './texts'

/** Invisible characters. An agent would still read a tag that contains some. */
const UNSEEN = '\\p{Cc}\\p{Cf}\\p{DI}'
const SECTIONS = ['room-context', 'request'].map((name) => [...name].join(`[${UNSEEN}]*`)).join('|')
const SECTION_TAG = new RegExp(`<(?=[\\s/${UNSEEN}]*(?:${SECTIONS})(?![${UNSEEN}]*[\\w-]))`, 'giu')

/** Replaces the prompt's own tags in a text of the room, so that the text cannot open or close a section. */
const defang = (text: string): string => text.replace(SECTION_TAG, '‹')

/** Also removes line breaks: people choose names freely, and a name must not start a new line of the prompt. */
const asName = (name: string): string => defang(name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' '))

/**
 * The limit for the quoted messages. Without it a few pasted logs would fill the agent's context, so that it could
 * answer neither this request nor later ones.
 */
const CONTEXT_MAX = 100_000

/** The latest texts that fit into the limit. The oldest of them may be cut. */
const fitting = (texts: string[]): string[] => {
  let left = CONTEXT_MAX
  const latest = texts.toReversed().flatMap((text) => {
    if (left <= 0) return []
    const clipped = clip(text, left)
    left -= clipped.length
    return clipped
  })
  return latest.reverse()
}

const LINE_BREAK = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/

/** Adds the writer to every line, since a line without one could imitate someone else's. */
const attributed = ({ name, kind, body }: RoomAiRequest['context'][number]): string => {
  const writer = `${asName(name)}${kind === 'document' ? PROMPT_TEXTS.document : ''}: `
  return writer + body.split(LINE_BREAK).join(`\n${writer}`)
}

const contextLines = (context: RoomAiRequest['context']): string[] => {
  if (context.length === 0) return []
  const said = fitting(context.map(attributed)).join('\n')
  return [PROMPT_TEXTS.context, '<room-context>', defang(said), '</room-context>', '']
}

const requestSection = (text: string): string => `<request>\n${defang(text)}\n</request>`

/** Whether the prompt is for a request with this text. */
export const asksFor = (prompt: string, text: string): boolean => prompt.endsWith(requestSection(text))

/** The prompt for a request. `folder` is the room's repository, if the conversation runs in it. */
export const roomPrompt = (
  { roomName, repo, context, callerName, text }: RoomAiRequest,
  folder: string | null,
): string =>
  [
    PROMPT_TEXTS.room(asName(roomName)),
    ...(repo ? [PROMPT_TEXTS.repo(asName(repo), folder)] : []),
    ...contextLines(context),
    PROMPT_TEXTS.caller(asName(callerName)),
    requestSection(text),
  ].join('\n')
