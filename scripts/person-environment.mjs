import path from 'node:path'

/**
 * Removes what `npm run` added to the environment. Agents inherit it, so they would run our development copies of Codex
 * and Gemini instead of the person's, and their npm would use our settings.
 * @param {NodeJS.ProcessEnv} env
 * @param {string} root the repository
 * @param {path.PlatformPath} [paths]
 * @returns {NodeJS.ProcessEnv}
 */
export function personEnvironment(env, root, paths = path) {
  if (!env.npm_lifecycle_event) return { ...env }

  /** npm adds node_modules/.bin of the repository and of every folder above it, and its own node-gyp. */
  const isFromNpm = (/** @type {string} */ entry) => {
    if (paths.basename(entry) === 'node-gyp-bin') return true
    if (!entry.endsWith(paths.join('node_modules', '.bin'))) return false
    const down = paths.relative(paths.resolve(entry, '..', '..'), root)
    return !down.startsWith('..') && !paths.isAbsolute(down)
  }
  const withoutNpm = (searchPath = '') =>
    searchPath
      .split(paths.delimiter)
      .filter((entry) => !isFromNpm(entry))
      .join(paths.delimiter)

  return Object.fromEntries(
    Object.entries(env)
      .filter(([name]) => !name.startsWith('npm_') && name !== 'INIT_CWD')
      .map(([name, value]) => (/^path$/i.test(name) ? ['PATH', withoutNpm(value)] : [name, value])),
  )
}
