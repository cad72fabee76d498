interface Field {
  type?: unknown
  getAttribute(name: string): string | null
}

/** The fields of a login that the vault fills into a page. */
export const FILL_FIELDS = ['username', 'password', 'totp'] as const
export type FillField = (typeof FILL_FIELDS)[number]

/**
 * A field whose value the AI neither reads nor types: a password field, or one that the vault has filled. Pages get
 * this function as source text, so it uses nothing but its argument.
 */
export const isSecretField = (field: Field): boolean =>
  field.type === 'password' ||
  field.getAttribute('data-pmx-secret') !== null ||
  /password/i.test(field.getAttribute('autocomplete') ?? '')
