/*
 * Checks the skill list from the bottom up: front matter parsing on text alone, then a folder on
 * disk, then the whole engine with a plug-in. The folder tests write real `SKILL.md` files into
 * temporary folders.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { frontmatter } from './frontmatter'
import { listSkills } from './list-skills'

const writeSkill = (dir: string, name: string, text = '') => {
  mkdirSync(path.join(dir, name), { recursive: true })
  writeFileSync(path.join(dir, name, 'SKILL.md'), text)
}

test.for<[string, string | undefined]>([
  ['d: >\n  a\n  b\n  c\n\n  d\n\nother: x', 'a b c\nd'],
  ['d: |- # note\r\n    a\r\n      b', 'a\n  b'],
  ["d: 'it''s # kept'", "it's # kept"],
  ['d: "a\\nb"', 'a\nb'],
  ['d: "a \\q"', 'a \\q'],
  ['d: a # gone\n  b', 'a b'],
  ['d: first\nd: second', 'second'],
  ['d:\n  - a', undefined],
  ['d:\n  key: a', undefined],
  ['other:\n  d: a', undefined],
  ['d:a', undefined],
])('front matter %j', ([lines, value]) => {
  // The byte order mark must be ignored and the "..." line must end the block; otherwise "d: body"
  // would win as the later duplicate.
  expect(frontmatter(`\ufeff---\n${lines}\n...  \nd: body`)?.get('d')).toBe(value)
})

test('a folder lists its readable skills', async () => {
  const dir = tempFolder()
  // Each emoji takes two UTF-16 units, so 1025 of them pass the limit of 1024 only by one when
  // whole characters are counted.
  writeSkill(dir, 'b', `---\ndescription: ${'😀'.repeat(1025)}\nuser-invocable: No\n---`)
  writeSkill(dir, 'a', '---\ndescription: never closed')
  writeSkill(dir, 'C', 'text\n---\ndescription: late\n---')
  writeSkill(dir, '.hidden')
  writeSkill(dir, 'big', 'x'.repeat(512 * 1024 + 1))
  mkdirSync(path.join(dir, 'folder/SKILL.md'), { recursive: true })
  // The order a, b, C ignores case, whereas a plain sort would put "C" first. Unclosed or late
  // front matter still gives a skill, only without a description.
  expect(await listSkills(dir)).toEqual([
    { name: 'a', description: '', userInvocable: true },
    { name: 'b', description: `${'😀'.repeat(1024)}…`, userInvocable: false },
    { name: 'C', description: '', userInvocable: true },
  ])
  // Adds 500 to the three readable skills, so 503 are there and the list stops at 500.
  for (let n = 0; n < 500; n++) writeSkill(dir, `s${n}`)
  expect(await listSkills(dir)).toHaveLength(500)
})

test('the engine lists the skills of the person and of the plug-in, less those of apps that are off', async () => {
  const dataDir = tempFolder()
  const harnessDir = tempFolder()
  const dir = path.join(dataDir, 'login/skills')
  writeSkill(dir, 'Mine')
  for (const name of ['mods', 'taxpelmoria']) writeSkill(path.join(harnessDir, 'skills'), name)
  mkdirSync(path.join(harnessDir, '.claude-plugin'))
  writeFileSync(path.join(harnessDir, '.claude-plugin/plugin.json'), '{}')
  const { call } = openEngine(dataDir, { harnessDir })

  // An unknown key is no error; the reply just lacks the commands.
  const listed = await call('skills.list', { sessionKey: 'unknown' })
  expect(listed).toMatchObject({ dir, skills: [{ name: 'Mine' }], bundled: [{ name: 'pelmoria:mods' }] })
  expect(listed).not.toHaveProperty('commands')
  const { key } = await call('zun.history', {})
  const { commands } = await call('skills.list', { sessionKey: key })
  expect(commands).toHaveLength(89 + 3)
  expect(commands).toEqual(expect.arrayContaining(['compact', 'mine', 'mods']))
})
