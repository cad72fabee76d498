import type { VaultItemView } from '@pelmoria/contract'

/**
 * What an agent may know about an item. A username that overlaps with one of the vault's secret texts is left out, since
 * it would reveal a part of the secret.
 */
export const secretListItem = (item: VaultItemView, secretTexts: readonly string[]) => {
  const { name, kind, note, fields, origins } = item
  const username = fields.find(({ secret }) => !secret)?.text ?? ''
  const overlaps = (text: string) => text.includes(username) || username.includes(text)
  return {
    name,
    kind,
    ...(note && { note }),
    fields: fields.map(({ name, type }) => ({ name, type })),
    ...(origins && { origins }),
    ...(username && !secretTexts.some(overlaps) && { username }),
  }
}
