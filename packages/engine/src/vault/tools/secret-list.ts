import type { SecretValue, VaultItemView } from '@pelmoria/contract'

/**
 * What an agent may know about an item. A username that overlaps with a secret is left out, since it would reveal a
 * part of the secret.
 */
export const secretListItem = (item: VaultItemView, values: readonly SecretValue[]) => {
  const { name, kind, note, fields, origins } = item
  const username = fields.find(({ secret }) => !secret)?.text ?? ''
  const overlaps = ({ type, value }: SecretValue) =>
    type === 'text' && value !== '' && (value.includes(username) || username.includes(value))
  return {
    name,
    kind,
    ...(note && { note }),
    fields: fields.map(({ name, type }) => ({ name, type })),
    ...(origins && { origins }),
    ...(username && !values.some(overlaps) && { username }),
  }
}
