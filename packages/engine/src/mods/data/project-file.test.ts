import { execFileSync } from 'node:child_process'
import { linkSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { PROJECT_FILE_COPY as COPY } from '../texts'
import { readProjectFile } from './project-file'
import { checkProjectPath } from './project-path'
import { looksSecret } from './secret-text'

test('a path stays inside the project, and away from hidden and secret files', () => {
  for (const path of ['docs/STATUS.md', '.pelmoria/docs/우리 계획.md', '.github/workflows/ci.yml']) {
    expect(checkProjectPath(path)).toEqual({ path })
  }
  const bad = [
    '',
    '.pelmoria',
    '/etc/hosts',
    'a/../b',
    'a\\b',
    'c:a',
    'docs/.env.local',
    'a/'.repeat(8) + 1,
    7,
  ]
  for (const path of bad) expect(checkProjectPath(path)).toEqual({ reason: COPY.badPath })
  for (const path of ['config/secrets.yml', 'keys/id_rsa', 'src/server.pem', 'credentials/a.md']) {
    expect(checkProjectPath(path)).toEqual({ reason: COPY.secretName })
  }
})

const VALUE = 'x'.repeat(12)

test.for<[string, boolean]>([
  [`password = "${VALUE}"`, true],
  [`password = "${VALUE.slice(1)}"`, false],
  [`{"password": "${VALUE}"}`, true],
  [`DB_PASSWORD="${VALUE}"`, true],
  [`clientSecret: '${VALUE}'`, true],
  [`api-key:'${VALUE}'`, true],
  [`AKIA${'A'.repeat(16)}`, true],
  [['-----BEGIN OPENSSH', 'PRIVATE KEY-----'].join(' '), true],
  [`ghp_${'a'.repeat(36)}`, true],
  [`sk-ant-${'a'.repeat(20)}`, true],
  [`task-${'a'.repeat(32)}`, false],
])('secret-looking text %#', ([text, secret]) => {
  expect(looksSecret(text)).toBe(secret)
})

testWith('mkfifo')('only a small, plain text file is read', () => {
  const cwd = tempFolder()
  const outside = tempFolder()
  const at = (name: string) => path.join(cwd, name)
  writeFileSync(path.join(outside, 'a'), 'private')
  writeFileSync(at('fits'), 'a'.repeat(65536))
  writeFileSync(at('big'), 'a'.repeat(65537))
  writeFileSync(at('binary'), 'a\0')
  writeFileSync(at('config'), `token="${VALUE}"`)
  symlinkSync(path.join(outside, 'a'), at('link'))
  symlinkSync(outside, at('way'))
  linkSync(path.join(outside, 'a'), at('hard'))
  mkdirSync(at('folder'))
  execFileSync('mkfifo', [at('pipe')])

  expect(readProjectFile(cwd, 'fits').text).toHaveLength(65536)
  const reasons = {
    big: '파일이 너무 커요(64KB까지).',
    binary: COPY.binary,
    config: COPY.secretText,
    link: COPY.link,
    'way/a': COPY.link,
    hard: COPY.notPlain,
    folder: COPY.notPlain,
    pipe: COPY.notPlain,
    none: COPY.missing,
    '../a': COPY.badPath,
  }
  for (const [path, reason] of Object.entries(reasons)) {
    expect(readProjectFile(cwd, path)).toEqual({ path, text: null, reason })
  }
})
