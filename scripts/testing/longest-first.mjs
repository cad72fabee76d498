import path from 'node:path'
import { BaseSequencer } from 'vitest/node'

/** These tests start the whole application or check every screen, so they take longer than their file size suggests. */
const LONG = /accessibility|road/

/**
 * Starts long tests first, since a long test at the end delays the whole run. The default order starts with large files
 * until their durations are known.
 */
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
