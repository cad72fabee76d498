/*
 * Runs the installer helpers without a network or a real uv. The shell test executes the true
 * Linux command with only its download swapped, so it needs `sh` and skips Windows. The other
 * tests pass in fake runners whose exit codes reveal which call produced a result.
 */
import { expect, test } from 'vitest'
import { type RunResult, runProcess } from '../process'
import { InstallOnce, installError, uvInstallCommand, uvToolInstall } from './install-tools'

const result = (code: number, stderr = ''): RunResult => ({ code, stdout: '', stderr })

test.skipIf(process.platform === 'win32')(
  'a download that fails or is cut short installs nothing',
  async () => {
    const { program, args } = uvInstallCommand('linux')
    const script = args.at(-1) ?? ''
    // The download is replaced; the rest of the command is the real one.
    const withDownload = (download: string) => {
      // The pattern ends at the first closing parenthesis, so the `printf` and the pipe to `sh`
      // stay as they are.
      const command = script.replace(/\$\(curl [^)]*\)/, `$(${download})`)
      return runProcess(program, ['-c', command])
    }
    expect(await withDownload('echo "echo installed"')).toMatchObject({ code: 0, stdout: 'installed\n' })
    // The assignment takes over exit code 18 of the substitution, so `&&` stops before `sh`
    // receives "echo half".
    expect(await withDownload('echo "echo half"; echo "curl: (18) cut short" >&2; exit 18')).toEqual({
      code: 18,
      stdout: '',
      stderr: 'curl: (18) cut short\n',
    })
  },
)

test('one install of a tool runs at a time, and its name is free afterwards', async () => {
  const installs = new InstallOnce()
  let starts = 0
  const start = async () => result(starts++)
  const [first, second, other] = await Promise.all([
    installs.run('uv', start),
    installs.run('uv', start),
    installs.run('gh', start),
  ])
  // Each code is the number of earlier starts: both uv callers share start 0, and gh gets 1.
  expect([first.code, second.code, other.code]).toEqual([0, 0, 1])
  expect((await installs.run('uv', start)).code).toBe(2)
})

test('uv installs over an executable that is already there, and tries nothing else again', async () => {
  const runs: string[][] = []
  const runWith = (stderr: string) => async (_program: string, args: string[]) => {
    runs.push(args)
    return result(args.includes('--force') ? 0 : 2, stderr)
  }
  const args = ['tool', 'install', 'graphify']
  expect((await uvToolInstall(runWith('error: Executable already exists: graphify'), args)).code).toBe(0)
  expect((await uvToolInstall(runWith('error: no network'), args)).code).toBe(2)
  // Only the "already exists" failure adds a second run, with `--force` placed after `tool
  // install`.
  expect(runs).toEqual([args, ['tool', 'install', '--force', 'graphify'], args])
})

test.for([
  ['Resolving…\n  Error: no such version\nbye', 'Error: no such version'],
  ['a\nx: Failed to download it\nb', 'x: Failed to download it'],
  ['first\nlast\n\n', 'last'],
  ['', ''],
])('the telling line of %j is %j', ([output, line]) => {
  expect(installError(output ?? '')).toBe(line)
})
