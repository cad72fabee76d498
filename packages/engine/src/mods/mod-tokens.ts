const LINK = /<link\b[^<>]*>/gi
const TOKENS_HREF = /\shref=(["'])(?:\.\/|(?:\.\.\/)+design-system\/)?tokens\.css\1/i

/** Puts the design tokens in the place of each link to them, since a mod's frame loads no files. */
export const withModTokens = (html: string, tokens: string | undefined): string => {
  if (tokens === undefined) return html
  const style = `<style data-pelmoria-tokens>${tokens.replace(/<\/(?=style)/gi, '<\\/')}</style>`
  return html.replace(LINK, (link) => (TOKENS_HREF.test(link) ? style : link))
}
