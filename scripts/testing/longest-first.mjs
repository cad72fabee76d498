import path from 'node:path'
import { BaseSequencer } from 'vitest/node'

/** They start the whole application or look at every screen, which their size does not tell. */
const LONG = /accessibility|road/

/** The usual order, in which large files come first until their times are known. What begins last keeps the run waiting. */
export default class LongestFirst extends BaseSequencer {
  /** @override @param {import('vitest/node').TestSpecification[]} files */
  async sort(files) {
    const sorted = await super.sort(files)
    const [first = [], rest = []] = [true, false].map((long) =>
      sorted.filter(({ moduleId }) => LONG.test(path.basename(moduleId)) === long),
    )
    return [...first, ...rest]
  }
}
