import { type Dirent, readdirSync } from 'node:fs'

const WILDCARD = /[*?[]/

/** A test for names that takes every wildcard for "*" and ignores case, so it never finds less than a shell. */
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
    // No folder, or one that the shell cannot list either.
    return []
  }
}

/**
 * The paths that a shell may put in the place of an absolute pattern. One plain file stands for all in its folder
 * but those whose name `matters`. It gives up when `spend` says no.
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
