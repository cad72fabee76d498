/** The first `length` characters, less the half of an emoji that the cut would leave. */
export const cutWhole = (text: string, length: number): string =>
  text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')
