/*
 * Tests the shell command that downloads and runs an installer, the retry of uv, and the choice of
 * the error line to show. The first test runs real shell processes, while the uv test records
 * arguments through a fake runner.
 */
import { expect, test } from 'vitest'
import { testWith } from '../../testing/test-with'
import { LINE_BLOCKED } from '../core'
import { type RunResult, runProcess } from '../process'
import { installError, scriptCommand, uvToolInstall } from './install'

testWith('/bin/sh')(
  'an installer that is not downloaded whole does not run, and the download says why',
  async () => {
    const install = (download: string) => {
      // LOUD is set only for the shell that runs the script, so its value in the output proves
      // that the script went through `run`.
      const { program, args } = scriptCommand('sh', download, 'LOUD=1 sh')
      return runProcess(program, args)
    }
    // `scriptCommand` adds curl's time limits after the download command. The final ":" takes and ignores them.
    expect(await install(`printf 'echo "installed $LOUD"'; :`)).toMatchObject({
      code: 0,
      stdout: 'installed 1\n',
    })
    // The half script is captured but neither run nor printed, and the download's own exit code 18
    // is kept.
    expect(await install('echo "echo half"; echo "curl: (18) cut short" >&2; exit 18; :')).toEqual({
      code: 18,
      stdout: '',
      stderr: 'curl: (18) cut short\n',
    })
    const page = "printf '<!doctype html>\\n<p>echo blocked'; :"
    expect(await install(page)).toEqual({ code: 1, stdout: '', stderr: `${LINE_BLOCKED}\n` })
  },
)

test('uv installs over an executable that is already there, and tries nothing else again', async () => {
  const runs: string[][] = []
  // A fake uv that succeeds only with `--force`, whatever its error says.
  const runWith =
    (stderr: string) =>
    async (_program: string, args: string[]): Promise<RunResult> => {
      runs.push(args)
      return { code: args.includes('--force') ? 0 : 2, stdout: '', stderr }
    }
  const args = ['tool', 'install', 'graphify']
  expect((await uvToolInstall(runWith('error: Executable already exists: graphify'), args)).code).toBe(0)
  expect((await uvToolInstall(runWith('error: no network'), args)).code).toBe(2)
  // `--force` goes in after the first two arguments. The network error adds one run and no retry.
  expect(runs).toEqual([args, ['tool', 'install', '--force', 'graphify'], args])
})

// A line that names an error wins over later ones. Otherwise the last line that is not blank is
// taken, and empty output gives an empty line.
test.for([
  ['Resolving…\n  Error: no such version\nbye', 'Error: no such version'],
  ['a\nx: Failed to download it\nb', 'x: Failed to download it'],
  ['first\nlast\n\n', 'last'],
  ['', ''],
])('the telling line of %j is %j', ([output, line]) => {
  expect(installError(output ?? '')).toBe(line)
})
