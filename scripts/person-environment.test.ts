/*
 * Checks `personEnvironment` with the variables that a real `npm start` passes to its script, and
 * with a Windows environment written by hand.
 */
import { execSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test } from 'vitest'
import { root } from './first-run/run.mjs'
import { personEnvironment } from './person-environment.mjs'

test('what the real npm adds for a script is taken out, and the person’s own entries stay', () => {
  const project = tempFolder()
  const scripts = { start: 'node -p "JSON.stringify(process.env)"' }
  writeFileSync(path.join(project, 'package.json'), JSON.stringify({ scripts }))
  writeFileSync(path.join(project, '.npmrc'), 'save-exact=true')
  // Without npm_lifecycle_event the function only copies, so it is set here to clean the variables
  // of the test run itself.
  const own = personEnvironment({ ...process.env, npm_lifecycle_event: 'test' }, root)
  const PATH = [path.join(tempFolder(), 'node_modules', '.bin'), own.PATH].join(path.delimiter)

  // The .bin folder belongs to neither the project nor a folder above it, and the prefix npm_ is
  // matched in lower case, so both entries must survive.
  const env = { ...own, PATH, NPM_TOKEN: 'mine' }
  const given = JSON.parse(execSync('npm start --silent', { cwd: project, env, encoding: 'utf8' }))
  // Shows that npm did add variables, or the checks below would prove little.
  expect(given).toHaveProperty('npm_config_local_prefix')

  const cleaned = personEnvironment(given, given.npm_config_local_prefix)
  expect(cleaned).toMatchObject({ PATH, NPM_TOKEN: 'mine' })
  expect(Object.keys(cleaned).filter((name) => name.startsWith('npm_'))).toEqual([])
})

test('on Windows the search path has another name and other separators', () => {
  const own = 'D:\\tools\\node_modules\\.bin;C:\\Windows'
  // The first two entries belong to the root and to a folder above it, the third goes by its name,
  // and the fourth is on another drive.
  const Path = `C:\\code\\app\\node_modules\\.bin;C:\\node_modules\\.bin;C:\\npm\\lib\\node-gyp-bin;${own}`
  expect(personEnvironment({ Path, npm_lifecycle_event: 'start' }, 'C:\\code\\app\\', path.win32)).toEqual({
    PATH: own,
  })
})
