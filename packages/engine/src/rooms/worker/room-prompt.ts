import { clip, type RoomAiRequest } from '@pelmoria/contract'
import { PROMPT_TEXTS } from './texts'

/** Keeps a text of the room from opening or closing a section of the prompt. */
const defang = (text: string): string => text.replace(/<(?=[\s/]*(?:room-context|request)(?![\w-]))/gi, '‹')

/** People choose names freely, so a name must not begin a line of its own either. */
const asName = (name: string): string => defang(name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' '))

/** A few pasted logs would fill the agent's memory, and it could answer neither this request nor a later one. */
const CONTEXT_MAX = 100_000

/** The latest items whole, and of the one that no longer fits its beginning. */
const fitting = (context: RoomAiRequest['context']): RoomAiRequest['context'] => {
  let left = CONTEXT_MAX
  const items = context.toReversed().flatMap((item) => {
    if (left <= 0) return []
    const body = clip(item.body, left)
    left -= body.length
    return { ...item, body }
  })
  return items.reverse()
}

const contextLines = (context: RoomAiRequest['context']): string[] => {
  if (context.length === 0) return []
  const said = fitting(context).map(
    ({ name, kind, body }) => `${asName(name)}${kind === 'document' ? PROMPT_TEXTS.document : ''}: ${body}`,
  )
  return [PROMPT_TEXTS.context, '<room-context>', defang(said.join('\n')), '</room-context>', '']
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
