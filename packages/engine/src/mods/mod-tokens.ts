const LINK = /<link\b[^<>]*>/gi
const TOKENS_HREF = /\shref=(["'])(?:\.\/|(?:\.\.\/)+design-system\/)?tokens\.css\1/i

/** Replaces each link to the design tokens by their text, since a mod's frame cannot load files. */
export const withModTokens = (html: string, tokens: string | undefined): string => {
  if (tokens === undefined) return html
  const style = `<style data-pelmoria-tokens>${tokens.replace(/<\/(?=style)/gi, '<\\/')}</style>`
  return html.replace(LINK, (link) => (TOKENS_HREF.test(link) ? style : link))
}
