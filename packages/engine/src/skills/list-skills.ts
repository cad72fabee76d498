import { readdir, readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import type { Skill } from '@pelmoria/contract'
import type { AgentSkill } from '../agents'
import type { AppStore } from '../apps'
import type { Harness } from '../harness'
import { frontmatter } from './frontmatter'

const SKILL_MAX_BYTES = 512 * 1024
const SKILLS_MAX = 500
const DESCRIPTION_MAX = 1024
const BUNDLED_PLUGIN = 'pelmoria'

/** The skills folder of a configuration folder or a plug-in. */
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

const listBundledSkills = async (harnessDir: string): Promise<Skill[]> =>
  (await listSkills(skillsDir(harnessDir))).map((skill) => ({
    ...skill,
    name: `${BUNDLED_PLUGIN}:${skill.name}`,
  }))

/** The plug-in's skills that agents may use, without those of apps that are switched off. */
export const offeredSkills = async (
  { enabled, dir }: Pick<Harness, 'enabled' | 'dir'>,
  { deniedSkills }: Pick<AppStore, 'deniedSkills'>,
): Promise<Skill[]> => {
  const bundled = enabled && dir ? await listBundledSkills(dir) : []
  return bundled.filter(({ name }) => !deniedSkills.includes(`Skill(${name})`))
}

/** Like `offeredSkills`, but with each skill's folder, for an agent program that cannot load the plug-in. */
export const agentSkills = async (
  harness: Pick<Harness, 'enabled' | 'dir'>,
  apps: Pick<AppStore, 'deniedSkills'>,
): Promise<AgentSkill[]> => {
  const dir = skillsDir(harness.dir ?? '')
  const skills = await offeredSkills(harness, apps)
  return skills.map(({ name, description }) => ({
    name,
    description,
    folder: path.join(dir, name.slice(BUNDLED_PLUGIN.length + 1)),
  }))
}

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
