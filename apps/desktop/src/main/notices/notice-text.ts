import { clustersOf, oneLine } from '@pelmoria/contract'

/** Removes the Markdown marks and joins the text into one line. */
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

/** Shortens the text to `max` visible characters, with "…" at the end if something was cut off. */
export const cutText = (text: string, max = 80): string => {
  const clusters = clustersOf(text)
  return clusters.length <= max ? text : `${clusters.slice(0, max).join('').trimEnd()}…`
}
