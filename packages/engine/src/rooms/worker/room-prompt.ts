import { clip, type RoomAiRequest } from '@pelmoria/contract'
import { PROMPT_TEXTS } from './texts'

/** To the agent a tag is the same with characters in it that show nothing. */
const UNSEEN = '\\p{Cc}\\p{Cf}\\p{DI}'
const SECTIONS = ['room-context', 'request'].map((name) => [...name].join(`[${UNSEEN}]*`)).join('|')
const SECTION_TAG = new RegExp(`<(?=[\\s/${UNSEEN}]*(?:${SECTIONS})(?![${UNSEEN}]*[\\w-]))`, 'giu')

/** Keeps a text of the room from opening or closing a section of the prompt. */
const defang = (text: string): string => text.replace(SECTION_TAG, '‹')

/** People choose names freely, so a name must not begin a line of its own either. */
const asName = (name: string): string => defang(name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' '))

/** A few pasted logs would fill the agent's memory, and it could answer neither this request nor a later one. */
const CONTEXT_MAX = 100_000

/** The latest texts whole, and of the one that no longer fits its beginning. */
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

/** Each line with its writer, since a line without one could pretend to be somebody else's. */
const attributed = ({ name, kind, body }: RoomAiRequest['context'][number]): string => {
  const writer = `${asName(name)}${kind === 'document' ? PROMPT_TEXTS.document : ''}: `
  return writer + body.split(LINE_BREAK).join(`\n${writer}`)
}

const contextLines = (context: RoomAiRequest['context']): string[] => {
  if (context.length === 0) return []
  const said = fitting(context.map(attributed)).join('\n')
  return [PROMPT_TEXTS.context, '<room-context>', defang(said), '</room-context>', '']
}

/** What the agent is told for a request. `folder` is the room's repository, when the conversation runs in it. */
export const roomPrompt = (
  { roomName, repo, context, callerName, text }: RoomAiRequest,
  folder: string | null,
): string =>
  [
    PROMPT_TEXTS.room(asName(roomName)),
    ...(repo ? [PROMPT_TEXTS.repo(asName(repo), folder)] : []),
    ...contextLines(context),
    PROMPT_TEXTS.caller(asName(callerName)),
    '<request>',
    defang(text),
    '</request>',
  ].join('\n')
