import { type Approval, fields, type PopupCard, records } from '@pelmoria/contract'

/** Reads the cards that the shell has sent. Malformed ones are left out. */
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
