/*
 * Runs `launch` in real child processes to see when the application starts. The application is a
 * small script in a temporary folder that prints its arguments and ends with code 7. Each case
 * passes a different preparation and reads the exit code and output.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(path.join(tmpdir(), 'launch-'))
const script = path.join(folder, 'application.mjs')
writeFileSync(script, 'console.log("runs", ...process.argv.slice(1)); process.exitCode = 7')

afterAll(() => rmSync(folder, { recursive: true }))

const launchAfter = (preparation: string) => {
  // JSON.stringify makes the paths valid string literals, even with backslashes. The half second
  // lets an application that started too early print before "prepared".
  const program = `
    import { launch } from ${JSON.stringify(pathToFileURL(path.resolve('scripts/launch.mjs')).href)}
    import { setTimeout as sleep } from 'node:timers/promises'
    await launch(${JSON.stringify(script)}, ['--hidden'], async () => {
      await sleep(500)
      ${preparation}
    })`
  const { status, stdout } = spawnSync(process.execPath, ['--input-type=module', '-e', program], {
    encoding: 'utf8',
  })
  return { status, stdout }
}

test('the application runs only once everything is prepared, and never if that fails', () => {
  expect(launchAfter('console.log("prepared")')).toEqual({
    status: 7,
    stdout: `prepared\nruns ${script} --hidden\n`,
  })
  expect(launchAfter('process.exit(1)')).toEqual({ status: 1, stdout: '' })
})
