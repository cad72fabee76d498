import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** It takes minutes, which its size does not tell. Begun last, it would keep the whole run waiting. */
const LONGEST = /accessibility\.test\.ts$/

/** The usual order, in which large files come first until their times are known. */
export default class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    const [first, rest] = [true, false].map((long) =>
      sorted.filter(({ moduleId }) => LONGEST.test(moduleId) === long),
    )
    return [...(first ?? []), ...(rest ?? [])]
  }
}
