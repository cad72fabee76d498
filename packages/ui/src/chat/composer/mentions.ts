const normal = (path: string) => path.replaceAll('\\', '/').replace(/\/+$/, '')

/** The path as seen from a folder, or null when it does not lie inside. */
export const relativeIn = (folder: string, path: string): string | null => {
  const [root, file] = [normal(folder), normal(path)]
  if (!root || !file) return null
  // On Windows the case of letters does not count.
  const same = /^([a-z]:|\/\/)/i.test(root) ? (text: string) => text.toLowerCase() : (text: string) => text
  if (!same(file).startsWith(`${same(root)}/`)) return null
  const inside = file.slice(root.length + 1)
  return inside && !inside.split('/').includes('..') ? inside : null
}

/** A file as the words of a message name it; null for a path that cannot be written so. */
export const mention = (path: string): string | null => {
  if (!path || /["#\n\r]/.test(path)) return null
  return /\s/.test(path) ? `@"${path}"` : `@${path}`
}

/** The shortest name of a file: inside the conversation's folder the path from there. */
export const mentionOf = (path: string, folder?: string): string | null =>
  mention((folder && relativeIn(folder, path)) || normal(path))

/** A text as a block of its own, whatever backticks it holds. */
export const fenced = (text: string, lang = 'text'): string => {
  const runs = text.match(/`+/g) ?? []
  const fence = '`'.repeat(Math.max(3, ...runs.map((run) => run.length + 1)))
  return `${fence}${lang}\n${text.replace(/[\r\n]+$/, '')}\n${fence}`
}
