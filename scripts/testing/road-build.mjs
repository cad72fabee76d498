import { testBuild } from './test-build.mjs'

/** Builds the application for the end-to-end tests. If the build fails, only those fail (see needs-build.mjs). */
export default async function roadBuild() {
  try {
    return await testBuild()
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    return undefined
  }
}
