/** Keeps a text inside its block: none of the tags that the prompt uses opens or closes in it. */
export const withoutTags = (text: string, ...tags: string[]): string =>
  text.replace(new RegExp(`<(?=\\s*(?:/\\s*)?(?:${tags.join('|')})\\b)`, 'gi'), '‹')
