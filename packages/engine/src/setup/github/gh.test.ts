/*
 * Runs `Gh` and `cloneProject` against small shell scripts that take the place of `gh` and `git`,
 * and checks the name rules directly. `OutsideTools` provides the scripts, and its `calls` show
 * which commands ran, so a test can also prove that none did. Where an exit code has to change
 * between two calls, the script reads it from a file that the test rewrites.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { OutsideTools, testWithTools } from '../../../testing/outside-tools'
import { tempFolder } from '../../../testing/temp-db'
import { Programs } from '../../harness'
import { cloneProject } from './clone-project'
import { Gh } from './gh'
import { githubSlug, isOwner, isRepo } from './names'

/**
 * By default no browser opens. The programs are stopped when the test ends, so a script still
 * waiting for input does not outlive it.
 */
const testGh = (openUrl = (_url: string) => {}) => {
  const programs = new Programs()
  onTestFinished(() => programs.stop())
  return { programs, gh: new Gh({ programs, site: 'https://github.com', openUrl }) }
}

/**
 * Printed to stderr with the inactive login first, so taking the first login found would wrongly
 * give `kim`.
 */
const TWO_ACCOUNTS = `cat <<'END' >&2
github.com
  ✓ Logged in to github.com account kim (keyring)
  - Active account: false
  ✓ Logged in to github.com account lee (keyring)
  - Active account: true
END`

testWithTools('tells whether the program is there, and which login is active', async () => {
  const tools = new OutsideTools()
  const { gh } = testGh()
  expect(await gh.status()).toMatchObject({ installed: false, login: null, accounts: [] })
  // Exit code 1 still counts as installed, since only a code of null means that the program is
  // missing.
  tools.add('gh', `${TWO_ACCOUNTS}\nexit 1`)
  expect(await gh.status()).toMatchObject({ installed: true, login: 'lee', accounts: ['kim', 'lee'] })
  // This output has no line about the active account, so the first login is used.
  tools.add('gh', 'echo "  ✓ Logged in to github.com as kim (/home/kim/.config/gh/hosts.yml)" >&2') // version 2.23
  expect(await gh.status()).toMatchObject({ login: 'kim', accounts: ['kim'] })
})

testWithTools('the sign-in goes on after its code has been shown, and tells how it ended', async () => {
  // The code arrives in two pieces, `AB1` and then `C-9XYZ`, so the reader has to join output
  // before it searches. `read enter` holds the script until it gets a line of input. Calls other
  // than `login`, such as `setup-git`, succeed at once.
  const tools = new OutsideTools({
    git: 'exit $(cat "$TOOLS/helper")',
    gh: `
[ "$2" = login ] || exit 0
echo "browser: $GH_BROWSER" >> "$TOOLS/calls"
printf '! First copy your one-time code: AB1' >&2; sleep 0.05; echo 'C-9XYZ' >&2
read enter && sleep 0.05`,
  })
  // Exit code 0 says that git has a credential helper, and 1 that it has none. Only 1 leads to `gh
  // auth setup-git`.
  const gitHasLogins = (yes: boolean) => writeFileSync(path.join(tools.folder, 'helper'), yes ? '0' : '1')
  const opened: string[] = []
  const { gh, programs } = testGh((url) => void opened.push(url))
  gitHasLogins(true)
  const done = vi.fn()
  const url = 'https://github.com/login/device'
  expect(await gh.login(done)).toEqual({ code: 'AB1C-9XYZ', url })
  // The script sleeps once more after its input, so the code is returned before the sign-in has
  // ended.
  expect(done).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(done).toHaveBeenCalledWith(true))
  expect(opened).toEqual([url])
  expect(tools.calls).toContain('browser: true')
  // The question to git is the last call here: with a helper present, no setup follows.
  expect(tools.calls.at(-1)).toContain('credential.helper')

  gitHasLogins(false)
  await gh.login(done)
  await vi.waitFor(() => expect(done).toHaveBeenCalledTimes(2))
  expect(tools.calls.at(-1)).toBe('gh auth setup-git --hostname github.com')

  // This sign-in is stopped before it ends. The wait of 150 ms outlasts the script's 50 ms sleep,
  // so a late `done` would raise the count to 3.
  await gh.login(done)
  programs.stop()
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(done).toHaveBeenCalledTimes(2)
  tools.add('gh', 'echo "no network" >&2; exit 1')
  // Needs a new `Gh`, because the programs of the first one have been stopped.
  await expect(testGh().gh.login(done)).rejects.toThrow('GitHub 로그인을 시작하지 못했어요')
})

testWithTools('the sign-in shows its code also where no browser can be opened', async () => {
  new OutsideTools({ gh: "echo 'one-time code: AB1C-9XYZ' >&2; read enter" })
  const { gh } = testGh(() => Promise.reject(new Error('no browser')))
  expect(await gh.login(() => {})).toMatchObject({ code: 'AB1C-9XYZ' })
})

testWithTools('a clone is there as a whole or not at all', async () => {
  // `$4` is the destination in `gh repo clone REPO DEST`. The script fills it even when it then
  // fails, which leaves a partial clone to be removed.
  const tools = new OutsideTools({ gh: 'mkdir "$4" && echo hi > "$4/readme"; exit $(cat "$TOOLS/code")' })
  const code = (code: number) => writeFileSync(path.join(tools.folder, 'code'), String(code))
  const projects = path.join(tempFolder(), 'projects')
  const { gh } = testGh()
  code(1)
  await expect(cloneProject(gh, 'kim/site', projects)).rejects.toThrow('gh repo clone failed')
  expect(readdirSync(projects)).toEqual([])
  code(0)
  const folder = path.join(projects, 'site')
  expect(await cloneProject(gh, 'kim/site', projects)).toBe(folder)
  expect(readdirSync(projects)).toEqual(['site'])
  expect(existsSync(path.join(folder, 'readme'))).toBe(true)
  const runs = tools.calls.length
  // Another owner, but the same folder name. The refusal comes before `gh` is started, so the
  // number of calls stays the same.
  await expect(cloneProject(gh, 'lee/site', projects)).rejects.toThrow(`이미 있어요 — ${folder}`)
  expect(tools.calls).toHaveLength(runs)
})

testWithTools('the GitHub program finds a git that the search path does not know yet', async () => {
  const { home } = new OutsideTools()
  const bin = path.join(home, '.local', 'bin')
  mkdirSync(bin, { recursive: true })
  writeFileSync(path.join(bin, 'git'), '#!/bin/sh\necho kim', { mode: 0o755 })
  // This `gh` calls `git` by its bare name, so it prints `kim` only if the search path it receives
  // includes `bin`.
  writeFileSync(path.join(bin, 'gh'), '#!/bin/sh\ngit', { mode: 0o755 })
  expect(await testGh().gh.token()).toBe('kim')
})

testWithTools(
  'a folder tells where on GitHub it comes from, and git is asked only within a checkout',
  async () => {
    // The arguments are `-C`, the folder and then the subcommand, so `$3` tells `remote` from
    // `branch`.
    const tools = new OutsideTools({
      git: '[ "$3" = remote ] && echo git@github.com:kim/site.git || echo main',
    })
    const { gh } = testGh()
    const checkout = tempFolder()
    mkdirSync(path.join(checkout, '.git'))
    // `shop` does not exist; the checkout is found from the folder above it.
    expect(await gh.remote(path.join(checkout, 'shop'))).toEqual({ repo: 'kim/site', branch: 'main' })
    const asked = tools.calls.length
    expect(await gh.remote(path.parse(checkout).root)).toBeNull()
    expect(tools.calls).toHaveLength(asked)
  },
)

testWithTools(
  'git is asked about a folder again only when its origin or its branch may have changed',
  async () => {
    const tools = new OutsideTools({ git: 'exec git "$@"' })
    const { gh } = testGh()
    const folder = tempFolder()
    const git = (...args: string[]) => execFileSync('git', ['-C', folder, ...args])
    git('init', '--quiet')
    // A missing origin is cached too. Adding one changes git's `config` file, which makes the
    // cached null invalid.
    expect(await gh.remote(folder)).toBeNull()
    git('remote', 'add', 'origin', 'https://github.com/kim/site')
    for (const branch of ['draft', 'final']) {
      // Rewrites `HEAD` without needing a commit, so each round must cause a new question to git.
      git('symbolic-ref', 'HEAD', `refs/heads/${branch}`)
      expect(await gh.remote(folder)).toEqual({ repo: 'kim/site', branch })
    }
    const asked = tools.calls.length
    expect(await gh.remote(folder)).toEqual({ repo: 'kim/site', branch: 'final' })
    expect(tools.calls).toHaveLength(asked)
  },
)

testWithTools('a refusal of GitHub says what the person can do', async () => {
  const tools = new OutsideTools()
  // `gh auth` keeps working and names `lee` as active, which the message about missing access
  // needs. Other commands fail with `why`.
  const refusing = (why: string) =>
    tools.add('gh', `[ "$1" = auth ] && { ${TWO_ACCOUNTS}\nexit 0; }\necho "${why}" >&2; exit 1`)
  const { gh } = testGh()
  refusing('Could not resolve to a Repository')
  await expect(gh.clone('lee/gone', '/x')).rejects.toThrow('lee 계정에 권한이 있는지')
  // Also begins with "Could not resolve", but the pattern leaves out `host`, so a network error is
  // not reported as missing access.
  refusing('Could not resolve host: github.com')
  await expect(gh.clone('lee/site', '/x')).rejects.toThrow('Could not resolve host')
  // Contains "not found", yet the destination exists this time, so the original error is kept.
  refusing('git-lfs: command not found')
  await expect(gh.clone('lee/site', tempFolder())).rejects.toThrow('git-lfs: command not found')
  refusing('the organization has enabled OAuth App access restrictions')
  await expect(gh.repos('shop')).rejects.toThrow('shop 조직이 GitHub CLI 접근을 막고 있어요')
})

test('names that would change a command or a path are refused', async () => {
  const repos = [
    'me/web.site',
    'a-b/_x',
    'me/-x',
    '-x/y',
    'me/..',
    'me/.',
    'me/',
    'site',
    'a/b/c',
    'a/x y',
    '--help/x',
  ]
  // `me/-x` passes because the whole argument starts with the owner, so its dash cannot begin an
  // option. `.` and `..` are refused as names, since they would lead to another folder.
  expect(repos.filter(isRepo)).toEqual(['me/web.site', 'a-b/_x', 'me/-x'])
  expect(['me', '-R', 'a/b', '', 7].filter(isOwner)).toEqual(['me'])
})

// The host must follow the start or one of `/`, `@` and `.`, which rules out `mygithub.com`, and
// must be followed by `:` or `/`, which rules out `github.com.evil.org`. `--web/site` is found in
// the address but then fails `isRepo`.
test.for([
  ['git@github.com:me/web.site.git', 'me/web.site'],
  ['https://github.com/me/site/\n', 'me/site'],
  ['https://kim@github.com/me/site', 'me/site'],
  ['https://gitlab.com/me/site.git', null],
  ['https://github.com.evil.org/me/site', null],
  ['https://mygithub.com/me/site', null],
  ['https://github.com/--web/site', null],
] as const)('the repository behind %j is %j', ([address, repo]) => {
  expect(githubSlug(address, 'github.com')).toBe(repo)
})
