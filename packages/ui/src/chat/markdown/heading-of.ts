import { withoutEscapes } from '@pelmoria/contract'

/** The name that a link to the heading contains, such as "next-steps". It is built as on common Markdown pages. */
const anchorName = ({ textContent }: Element) =>
  textContent
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc} -]/gu, '')
    .replaceAll(' ', '-')

/**
 * The heading that a link such as "#summary" in the same text points to. The second heading with that name is
 * "#summary-1".
 */
export const headingOf = (link: Element, href: string): Element | undefined => {
  const wanted = withoutEscapes(href.slice(1)).toLowerCase()
  const counts = new Map<string, number>()
  return [...(link.closest('.chat-markdown')?.querySelectorAll('h1, h2, h3, h4, h5, h6') ?? [])].find(
    (heading) => {
      const name = anchorName(heading)
      const count = counts.get(name) ?? 0
      counts.set(name, count + 1)
      return wanted === (count > 0 ? `${name}-${count}` : name)
    },
  )
}
