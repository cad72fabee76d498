import { splitLinks } from '../messages/split-links'

/** The token of a pasted invitation: the "join" parameter of a link, which may stand among words, or the token alone. */
export const inviteToken = (pasted: string): string | null => {
  const text = pasted.trim()
  const [address = text] = splitLinks(text).flatMap((piece) => (typeof piece === 'string' ? [] : piece.url))
  if (URL.canParse(address)) return new URL(address).searchParams.get('join')
  return /^[\w-]{32,128}$/.test(text) ? text : null
}
