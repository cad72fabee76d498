import { type Dirent, readdirSync } from 'node:fs'

const WILDCARD = /[*?[]/

/**
 * Returns a test for file names. It ignores case and treats every wildcard as "*", so it matches at least what a shell
 * would.
 */
const nameTest = (pattern: string): ((name: string) => boolean) => {
  const [open, close] = [pattern.indexOf('['), pattern.lastIndexOf(']')]
  const starred =
    open >= 0 && close > open ? `${pattern.slice(0, open)}*${pattern.slice(close + 1)}` : pattern
  const [first = '', ...pieces] = starred.toLowerCase().split(/[*?]+/)
  const last = pieces.pop() ?? ''
  return (written) => {
    const name = written.toLowerCase()
    if (!name.startsWith(first) || (name.startsWith('.') && first === '')) return false
    let at = first.length
    for (const piece of pieces) {
      const found = name.indexOf(piece, at)
      if (found < 0) return false
      at = found + piece.length
    }
    return name.length - last.length >= at && name.endsWith(last)
  }
}

const entriesOf = (folder: string): Dirent[] => {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    // The folder does not exist, or the shell cannot list it either.
    return []
  }
}

/**
 * The paths into which a shell may expand an absolute pattern. Of the plain files in a folder, only the first and those
 * whose name `matters` are returned. `spend` uses up a budget of steps; when it returns false, the search stops.
 */
export const matchFiles = (
  pattern: string,
  matters: (name: string) => boolean,
  spend: (steps: number) => boolean,
): string[] => {
  const [root = '', ...names] = pattern.split('/')
  let found = [root]
  for (const [index, name] of names.entries()) {
    const matches = WILDCARD.test(name) ? nameTest(name) : null
    found = found.flatMap((folder) => {
      // Rough costs, compared with judging one found path, which costs 1.
      if (!spend(matches ? 0.5 : 0.01)) return []
      if (!matches) return `${folder}/${name}`
      const entries = entriesOf(`${folder}/`)
      spend(entries.length / 50)
      const matching = entries.filter((entry) => matches(entry.name))
      const files = index === names.length - 1 ? matching.filter((entry) => entry.isFile()) : []
      const kept = [
        ...matching.filter((entry) => !entry.isFile()),
        ...files.filter((file, at) => at === 0 || matters(file.name)),
      ].map((entry) => entry.name)
      if (matches('..')) kept.push('..')
      if (name === '**') kept.push('.')
      return kept.map((one) => `${folder}/${one}`)
    })
  }
  return found.filter(() => spend(1))
}
