const normalisedPath = (path: string) => path.replaceAll('\\', '/').replace(/\/+$/, '')

/** The path relative to a folder, or null if the file is not inside. */
export const relativeIn = (folder: string, path: string): string | null => {
  const [root, file] = [normalisedPath(folder), normalisedPath(path)]
  if (!root || !file) return null
  // Windows ignores upper and lower case in paths.
  const foldCase = /^([a-z]:|\/\/)/i.test(root)
    ? (text: string) => text.toLowerCase()
    : (text: string) => text
  if (!foldCase(file).startsWith(`${foldCase(root)}/`)) return null
  const inside = file.slice(root.length + 1)
  return inside && !inside.split('/').includes('..') ? inside : null
}

/** A file as the text of a message mentions it; null for a path that cannot be written that way. */
export const mention = (path: string): string | null => {
  if (!path || /["#\n\r]/.test(path)) return null
  return /\s/.test(path) ? `@"${path}"` : `@${path}`
}

/** The shortest mention of a file: its relative path if it is inside the conversation's folder. */
export const mentionOf = (path: string, folder?: string): string | null =>
  mention((folder && relativeIn(folder, path)) || normalisedPath(path))

/** The text as a code block, with a fence that is longer than any run of backticks in it. */
export const fenced = (text: string, lang = 'text'): string => {
  const runs = text.match(/`+/g) ?? []
  const fence = '`'.repeat(Math.max(3, ...runs.map((run) => run.length + 1)))
  return `${fence}${lang}\n${text.replace(/[\r\n]+$/, '')}\n${fence}`
}
