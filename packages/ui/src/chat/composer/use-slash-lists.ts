import type { EngineClient, ModInfo, SessionView } from '@pelmoria/contract'
import { modCommands } from '../../mods'
import { useSkills } from '../../skills/use-skills'
import { lacks } from '../lacks'
import { PROVIDER_UI } from '../pickers/texts'
import type { SlashLists } from './slash-menu'

export const useSlashLists = (
  client: EngineClient,
  { key, view, mods }: { key: string | null; view: SessionView | null; mods: readonly ModInfo[] },
): SlashLists => {
  const { skills, commands: knownCommands, reload } = useSkills(client, key)
  const commands = modCommands(mods)
  return lacks(view, 'skillsMenu')
    ? { skills: [], knownCommands: [], commands, skillsNote: PROVIDER_UI.lacks.skillsMenu }
    : { skills, knownCommands, commands, onSkillMenu: reload }
}
