/** A short name for a page's content: its 32-bit FNV-1a hash and its length. */
export const pageKey = (html: string): string => {
  let hash = 2166136261
  for (let index = 0; index < html.length; index++) hash = Math.imul(hash ^ html.charCodeAt(index), 16777619)
  return `${(hash >>> 0).toString(36)}.${html.length}`
}
