/** The name of the first person in an address header, else their address. */
export const personName = (header: string): string => {
  // A comma between quotation marks belongs to the name.
  const entry = (/^(?:"[^"]*"|[^,])*/.exec(header)?.[0] ?? '').trim()
  const name = /^"?([^"<]*)(?:"\s*)?<[^<>]*>$/.exec(entry)?.[1]?.trim()
  return name || entry.replace(/^<|>$/g, '')
}

/** The address behind a sender's name, since senders can choose any name. Empty when the address is the name. */
export const senderAddress = (from: string): string => /[^<>]<([^<>]*)>[^<>]*$/.exec(from)?.[1] ?? ''

/** True for the senders of delivery failures. Nobody reads replies to them. */
export const isMailSystem = (from: string): boolean => /\b(?:mailer-daemon|postmaster)@/i.test(from)

/** The time of day for today, else the date. */
export const shortDate = (at: number, today: number): string => {
  if (!at) return ''
  const [date, now] = [new Date(at), new Date(today)]
  if (date.toDateString() === now.toDateString()) return date.toTimeString().slice(0, 5)
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  return year === now.getFullYear() ? `${month}월 ${day}일` : `${year}. ${month}. ${day}.`
}

const ENTITIES: Record<string, string> = { quot: '"', lt: '<', gt: '>', nbsp: ' ', amp: '&' }

/** Decodes the HTML entities in Gmail's snippets. */
export const decodeEntities = (snippet: string): string =>
  snippet.replace(/&(?:#(\d+)|(quot|lt|gt|nbsp|amp));/g, (entity, code, name) =>
    Number(code) <= 0x10ffff ? String.fromCodePoint(Number(code)) : (ENTITIES[name] ?? entity),
  )

export const replySubject = (subject: string): string => (/^re:/i.test(subject) ? subject : `Re: ${subject}`)
