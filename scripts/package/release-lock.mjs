/**
 * @typedef {object} Locked an entry of package-lock.json
 * @property {string} [resolved] for one of our own packages, its folder
 * @property {boolean} [link]
 * @property {Record<string, string>} [dependencies]
 * @property {Record<string, string>} [optionalDependencies]
 * @property {Record<string, string>} [peerDependencies]
 * @property {Record<string, { optional?: boolean }>} [peerDependenciesMeta]
 */

/** The pages are bundled with all their packages, so a release does not install any for them. */
const PAGES = '@pelmoria/ui'

/**
 * Reduces the repository's lock file to the packages that the built application loads, and adds a package.json. Neither
 * contains the application's version, so two releases with the same packages have the same lock file.
 * @param {Record<string, Locked>} locked the `packages` of the repository's lock
 */
export function releaseLock(locked) {
  const manifest = { name: 'pelmoria', ...outsidePackages(locked, 'apps/desktop') }
  /** @type {Record<string, Locked>} */
  const kept = { '': manifest }

  /** @param {string} from @param {Locked} entry */
  function addDependenciesOf(
    from,
    { dependencies, optionalDependencies, peerDependencies, peerDependenciesMeta },
  ) {
    const peers = Object.keys(peerDependencies ?? {}).filter(
      (name) => !peerDependenciesMeta?.[name]?.optional,
    )
    for (const name of [...Object.keys({ ...dependencies, ...optionalDependencies }), ...peers]) {
      const place = placesFor(name, from).find((place) => place in locked)
      const entry = place && locked[place]
      if (!entry || place in kept) continue
      kept[place] = entry
      addDependenciesOf(place, entry)
    }
  }
  addDependenciesOf('', manifest)

  const packages = Object.fromEntries(Object.entries(kept).sort(([a], [b]) => (a < b ? -1 : 1)))
  return {
    packageJson: { ...manifest, private: true, type: 'module' },
    lock: { name: manifest.name, lockfileVersion: 3, requires: true, packages },
  }
}

/**
 * The installed packages that one of our packages needs, directly or through our other packages, which are bundled.
 * @param {Record<string, Locked>} locked
 * @param {string} folder
 */
function outsidePackages(locked, folder) {
  /** @type {Record<string, string>} */
  const dependencies = {}
  /** @type {Record<string, string>} */
  const optionalDependencies = { ...locked[folder]?.optionalDependencies }
  for (const [name, version] of Object.entries(locked[folder]?.dependencies ?? {})) {
    const { link, resolved = '' } = locked[`node_modules/${name}`] ?? {}
    if (!link) dependencies[name] = version
    else if (name !== PAGES) {
      const inner = outsidePackages(locked, resolved)
      Object.assign(dependencies, inner.dependencies)
      Object.assign(optionalDependencies, inner.optionalDependencies)
    }
  }
  return { dependencies, optionalDependencies }
}

/**
 * Where Node.js looks for a package, nearest first.
 * @param {string} name
 * @param {string} from
 * @returns {string[]}
 */
function placesFor(name, from) {
  if (!from) return [`node_modules/${name}`]
  const outer = from.slice(0, Math.max(0, from.lastIndexOf('/node_modules/')))
  return [`${from}/node_modules/${name}`, ...placesFor(name, outer)]
}
