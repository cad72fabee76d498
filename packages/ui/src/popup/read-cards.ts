import { type Approval, fields, type PopupCard, records } from '@pelmoria/contract'

/** The well-formed cards of what the shell sent. */
export const readCards = (value: unknown): PopupCard[] =>
  records(value).flatMap(({ approval, where }) => {
    const { id, tool, summary, sessionKey } = fields(approval)
    const { project, title } = fields(where)
    if (
      typeof title !== 'string' ||
      [id, tool, summary, sessionKey].some((text) => typeof text !== 'string')
    ) {
      return []
    }
    return [
      {
        approval: approval as Approval,
        where: { project: typeof project === 'string' ? project : null, title },
      },
    ]
  })
