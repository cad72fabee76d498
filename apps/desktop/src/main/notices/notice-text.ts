import { clustersOf, oneLine } from '@pelmoria/contract'

/** Markdown as one line without its marks. */
export const plainText = (markdown: string): string =>
  oneLine(
    markdown
      .replace(/```.*\n?/g, ' ')
      .replace(/`([^`]*)`/g, '$1')
      .replace(/!\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/^[ \t]*(?:#{1,6}|>|[-*+]|\d+[.)])[ \t]+/gm, '')
      .replace(/(\*\*|__|~~)(.+?)\1/g, '$2')
      .replace(/(?<![\w*])([*_])([^*_\n]+)\1(?![\w*])/g, '$2'),
  ).trim()

/** At most `max` characters as a reader counts them, and "…" where more was left out. */
export const cutText = (text: string, max = 80): string => {
  const clusters = clustersOf(text)
  return clusters.length <= max ? text : `${clusters.slice(0, max).join('').trimEnd()}…`
}
