import type { SecretValue, VaultItemView } from '@pelmoria/contract'

/** What an agent may know of an item. A username that overlaps a secret would give that secret away. */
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
