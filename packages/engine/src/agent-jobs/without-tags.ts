/** Escapes the given tags in a text, so that it cannot end its block of the prompt or open another. */
export const withoutTags = (text: string, ...tags: string[]): string =>
  text.replace(new RegExp(`<(?=\\s*(?:/\\s*)?(?:${tags.join('|')})\\b)`, 'gi'), '‹')
