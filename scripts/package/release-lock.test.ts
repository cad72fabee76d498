/*
 * Gives `releaseLock` a small lock file and checks which packages it names and keeps.
 */
import { expect, test } from 'vitest'
import { releaseLock } from './release-lock.mjs'

test('a release locks what the built application loads, and nothing of the pages or the tools', () => {
  // The linked engine is replaced by what it needs, kit. React would come only through the pages
  // or as kit's optional peer, and neither is followed. Kit finds its nested inner before the
  // outer one, and inner's way back to kit ends because kit is already kept.
  const { packageJson, lock } = releaseLock({
    'apps/desktop': { dependencies: { '@pelmoria/engine': '0.1.0', '@pelmoria/ui': '0.1.0' } },
    'node_modules/@pelmoria/engine': { link: true, resolved: 'packages/engine' },
    'node_modules/@pelmoria/ui': { link: true, resolved: 'packages/ui' },
    'packages/engine': { dependencies: { kit: '1.0.0' } },
    'packages/ui': { dependencies: { react: '1.0.0' } },
    'node_modules/kit': {
      dependencies: { inner: '2' },
      optionalDependencies: { 'kit-linux': '1' },
      peerDependencies: { peer: '1', react: '1' },
      peerDependenciesMeta: { react: { optional: true } },
    },
    'node_modules/kit/node_modules/inner': { dependencies: { shared: '1', kit: '1' } },
    'node_modules/inner': {},
    'node_modules/kit-linux': {},
    'node_modules/peer': {},
    'node_modules/react': {},
    'node_modules/shared': {},
  })
  expect(packageJson.dependencies).toEqual({ kit: '1.0.0' })
  // The order is by full path, and "-" sorts before "/", so kit-linux precedes kit/inner.
  expect(Object.keys(lock.packages).map((place) => place.replaceAll('node_modules/', ''))).toEqual([
    '',
    'kit',
    'kit-linux',
    'kit/inner',
    'peer',
    'shared',
  ])
})
