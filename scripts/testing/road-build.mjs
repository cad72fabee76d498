import { testBuild } from './test-build.mjs'

/** Before the road tests. A failed build fails those (see needs-build.mjs), and the unit tests still run. */
export default async function roadBuild() {
  try {
    return await testBuild()
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    return undefined
  }
}
