import { withoutForbidden } from './xml'

const MAX_LENGTH = 31

/** The names of tabs as a workbook allows them: unique, short, and without an apostrophe at either end. */
export const sheetNames = (names: string[]): string[] => {
  const taken = new Set<string>()
  return names.map((tabName, at) => {
    const base =
      withoutForbidden(tabName)
        .replace(/[[\]:*?/\\]/g, ' ')
        .replace(/^[\s']+/, '')
        .slice(0, MAX_LENGTH)
        .replace(/[\s']+$/, '') || `Sheet${at + 1}`
    let name = base
    for (let k = 2; taken.has(name.toLowerCase()); k++) {
      const suffix = ` (${k})`
      name = base.slice(0, MAX_LENGTH - suffix.length) + suffix
    }
    taken.add(name.toLowerCase())
    return name
  })
}
