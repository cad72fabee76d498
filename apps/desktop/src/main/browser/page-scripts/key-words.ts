const WORD = /[\w+/=-]{20,}/g

/** Addresses of documents on these hosts are not hidden, although their ids look like keys. */
const DOCUMENT_HOSTS = ['docs.google.com', 'drive.google.com']
const USER = String.raw`(?:/u/\d)?`
const ID = String.raw`(?:[\w-]{28}|[\w-]{33}|[\w-]{44})`
const DOCUMENT_PATH = new RegExp(
  `^/(?:(?:document|spreadsheets|presentation|forms|drawings|file)${USER}/d/${ID}` +
    `|drive${USER}/folders/${ID}|forms${USER}/d/e/[\\w-]{56})` +
    '(?:/(?:edit|view|preview|copy|pub|pubhtml|htmlview|viewform))?/?$',
)

/** Whether the word looks like an API key. */
const isKeyLike = (word: string): boolean =>
  (word.match(/[A-Za-z\d]{20,}/g) ?? []).some((run) => /\d/.test(run) && /[A-Za-z]/.test(run)) ||
  (/^[A-Za-z\d+/=]{30,}$/.test(word) && [/[A-Z]/, /[a-z]/, /\d/].every((kind) => kind.test(word)))

/**
 * Whether the word ends the address of a Google document, whose id looks like a key. Words are split at full stops, so
 * `word` begins with the last label of the host name.
 */
const googleDoc = (before: string, word: string): boolean =>
  DOCUMENT_HOSTS.some((host) => {
    const cut = host.lastIndexOf('.') + 1
    const label = host.slice(cut)
    return (
      ['http', 'https'].some((scheme) => before.endsWith(`${scheme}://${host.slice(0, cut)}`)) &&
      word.startsWith(label) &&
      DOCUMENT_PATH.test(word.slice(label.length))
    )
  })

export function* keyLikeWords(text: string): Generator<{ word: string; index: number }> {
  for (const { 0: word, index } of text.matchAll(WORD)) {
    if (isKeyLike(word) && !googleDoc(text.slice(Math.max(0, index - 30), index), word)) yield { word, index }
  }
}

export const hasKeyLike = (text: string): boolean => !keyLikeWords(text).next().done

/**
 * Shortens a text, but never inside a word: half of a secret key would not be recognised. Sent into pages as text, so
 * it uses only its arguments.
 */
export const cutText = (text: string, max: number): string => {
  if (text.length <= max) return text
  const inWord = (index: number) => /[\w+/=-]/.test(text.charAt(index))
  let end = max
  if (inWord(end)) while (inWord(end - 1)) end--
  // Never cuts between surrogate halves either: model services reject such text.
  return text.slice(0, end).replace(/[\ud800-\udbff]$/, '')
}
