import { readdir, readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import type { Skill } from '@pelmoria/contract'
import { frontmatter } from './frontmatter'

const SKILL_MAX_BYTES = 512 * 1024
const SKILLS_MAX = 500
const DESCRIPTION_MAX = 1024
const BUNDLED_PLUGIN = 'pelmoria'

/** Of a configuration folder or a plug-in. */
export const skillsDir = (folder: string): string => path.join(folder, 'skills')

/** The readable skills of a folder, by name. */
export const listSkills = async (dir: string): Promise<Skill[]> => {
  const names = await readdir(dir).catch(() => []) // most people have no such folder
  const skills: Skill[] = []
  for (const name of names.filter((name) => !name.startsWith('.')).sort()) {
    const skill = await readSkill(dir, name).catch(() => undefined) // not a skill
    if (skill && skills.push(skill) === SKILLS_MAX) break
  }
  return skills.sort((a, b) => a.name.localeCompare(b.name))
}

export const listBundledSkills = async (harnessDir: string): Promise<Skill[]> =>
  (await listSkills(skillsDir(harnessDir))).map((skill) => ({
    ...skill,
    name: `${BUNDLED_PLUGIN}:${skill.name}`,
  }))

const readSkill = async (dir: string, name: string): Promise<Skill | undefined> => {
  const file = path.join(dir, name, 'SKILL.md')
  const status = await stat(file)
  if (!status.isFile() || status.size > SKILL_MAX_BYTES) return undefined
  const head = frontmatter(await readFile(file, 'utf8'))
  const description = [...(head?.get('description') ?? '').trim()]
  return {
    name,
    description:
      description.slice(0, DESCRIPTION_MAX).join('') + (description.length > DESCRIPTION_MAX ? '…' : ''),
    userInvocable: invocable(head?.get('user-invocable')),
  }
}

const invocable = (value = 'true'): boolean => ['true', 'yes', 'on', '1'].includes(value.trim().toLowerCase())
