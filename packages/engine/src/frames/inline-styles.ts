// Replaces links to the project's stylesheets by their text, since a sandboxed page cannot load them.

const MAX_THEMES_LENGTH = 512 * 1024

const TOKENS_HREF = /^(?:\.\/|(?:\.\.\/){1,2}design-system\/)?tokens\.css$/i
const THEME_HREF = /^(?:\.\/)?themes\/([\p{L}\p{N}_-]{1,40})\.css$/u

const HREF = /([\s"']href\s*=\s*)(["'])(.*?)\2/i

/** The canvas theme that a link's address names, or null. */
export const themeNameOf = (href: string): string | null => THEME_HREF.exec(href)?.[1] ?? null

/** Comments are matched too, so that a link that is commented out does not count. */
const LINK_TAGS = /<!--.*?(?:-->|$)|<link\s[^<>]*>/gis

/**
 * Calls `replace` for each `link` tag, in order. Null keeps the tag; `withHref` returns the tag with another address.
 */
export const replaceLinks = (
  html: string,
  replace: (href: string, withHref: (href: string) => string) => string | null,
): string =>
  html.replace(LINK_TAGS, (tag) => {
    if (tag.startsWith('<!--')) return tag
    const href = HREF.exec(tag)?.[3]
    const withHref = (next: string) => tag.replace(HREF, (_, name, quote) => name + quote + next + quote)
    return (href === undefined ? null : replace(href, withHref)) ?? tag
  })

export const styleElement = (attribute: string, css: string): string =>
  `<style ${attribute}>${css.replace(/<\/style/gi, '<\\/style')}</style>`

/** Replaces the first link to the stylesheet by its text, and removes the others. */
export const withStylesheet = (html: string, href: RegExp, css: string | null, attribute: string): string => {
  if (css === null) return html
  let links = 0
  return replaceLinks(html, (linked) => {
    if (!href.test(linked)) return null
    return links++ === 0 ? styleElement(attribute, css) : ''
  })
}

export const withTokens = (html: string, tokens: string | null): string =>
  withStylesheet(html, TOKENS_HREF, tokens, 'data-pelmoria-tokens')

/** Inlines each linked theme once. The link stays when the theme is missing or too large for the frame. */
export const withThemes = (html: string, read: (name: string) => string | null): string => {
  const inlined = new Set<string>()
  let length = 0
  return replaceLinks(html, (href) => {
    const name = themeNameOf(href)
    if (name === null) return null
    if (inlined.has(name)) return ''
    const css = read(name)
    if (css === null || length + css.length > MAX_THEMES_LENGTH) return null
    inlined.add(name)
    length += css.length
    return styleElement(`data-pelmoria-theme="${name}"`, css)
  })
}
