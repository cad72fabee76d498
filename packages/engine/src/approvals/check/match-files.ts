import { readdirSync } from 'node:fs'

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

const namesIn = (folder: string): string[] => {
  try {
    return ['..', ...readdirSync(folder)]
  } catch {
    // No folder, or one that the shell cannot list either.
    return []
  }
}

/** The paths that a shell may put in the place of an absolute pattern. It gives up when `spend` says no. */
export const matchFiles = (pattern: string, spend: (steps: number) => boolean): string[] => {
  const [root = '', ...names] = pattern.split('/')
  let found = [root]
  for (const name of names) {
    const matches = WILDCARD.test(name) ? nameTest(name) : null
    found = found.flatMap((folder) => {
      if (!spend(matches ? 1 : 0.01)) return []
      if (!matches) return `${folder}/${name}`
      const listed = namesIn(`${folder}/`)
      spend(listed.length / 50)
      const inside = listed.filter(matches).map((one) => `${folder}/${one}`)
      return name === '**' ? [folder, ...inside] : inside
    })
  }
  return found.filter(() => spend(1))
}
