/*
 * Serves the one method `skills.list` by joining three sources: the skills folder in the person's
 * configuration, the plug-in skills that the harness and the apps allow, and, for a known
 * conversation, its agent's slash commands. The folders are read again at each call, so nothing is
 * cached.
 */
import type { SkillMethods } from '@pelmoria/contract'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import type { Handlers } from '../core'
import type { Harness } from '../harness'
import type { Conversation, SessionManager } from '../sessions'
import { listSkills, offeredSkills, skillsDir } from './list-skills'

interface SkillsNeeds {
  userConfigDir: string
  harness: Pick<Harness, 'enabled' | 'dir'>
  apps: Pick<AppStore, 'deniedSkills'>
  sessions: Pick<SessionManager, 'get'>
  /** The slash commands that the conversation's agent knows. */
  commandsOf(conversation: Conversation): Iterable<string>
}

/** Lists the skills of the Claude program, for the "/" menu and the settings. */
export const skillsArea = ({ userConfigDir, harness, apps, sessions, commandsOf }: SkillsNeeds) => {
  const methods: Handlers<SkillMethods> = {
    'skills.list': async ({ sessionKey }) => {
      const dir = skillsDir(userConfigDir)
      const conversation = typeof sessionKey === 'string' ? sessions.get(sessionKey) : undefined
      // Stays undefined for a missing or unknown key, and the reply then has no `commands` key at
      // all.
      const commands = conversation && [...commandsOf(conversation)]
      return {
        dir,
        skills: await listSkills(dir),
        bundled: await offeredSkills(harness, apps),
        ...(commands && { commands }),
      }
    },
  }
  return { methods: [methods] } satisfies Area
}
