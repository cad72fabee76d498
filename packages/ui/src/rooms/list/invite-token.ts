/** The token of a pasted invitation: a link's "join" parameter, or the token alone. */
export const inviteToken = (pasted: string): string | null => {
  const text = pasted.trim()
  if (URL.canParse(text)) return new URL(text).searchParams.get('join')
  return /^[\w-]{32,128}$/.test(text) ? text : null
}
