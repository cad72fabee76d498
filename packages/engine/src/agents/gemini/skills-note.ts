import type { AgentSkill } from '../agent'
import { SHOWN_WORDS } from '../shown-words'

/**
 * The program (0.59 to 0.72) turns git hooks and saved logins off for its commands, and no setting turns them on again.
 * Each use of the person's terminal needs approval, so it is suggested only where it matters.
 */
const GIT_NOTE =
  'In your shell, git skips the hooks of the project, such as checks before a commit or the upload of large files, and finds ' +
  'no saved login for an https address. So where the project has hooks (look at .git/hooks, .husky and .gitattributes), ' +
  'commit and push in the terminal of the user, with the tool "terminal_type", and read there how it went. Push there to an ' +
  'https address, too. Otherwise use your shell. Without that tool, use it as well, and tell the user which hooks did not run.'

const SKILLS_LEAD =
  'The app shows some files beside this chat, in formats of its own. Each folder below has a SKILL.md with the ' +
  'instructions for one kind of work. When a task matches, read that file whole first, with a shell command such as ' +
  '"cat", and follow it.'

/**
 * Tells the agent how to use git, what the person sees, and which skills there are. The program itself looks for skills
 * only in the person's own folders.
 */
export const skillsNote = (skills?: readonly AgentSkill[]): string => {
  if (!skills) return ''
  const list = skills.map(({ name, description, folder }) => `- ${name} (${folder}): ${description}`)
  const lines = [
    '[Note from the pelmoria app, not from the user.',
    ...(list.length > 0 ? [SKILLS_LEAD, ...list] : []),
    GIT_NOTE,
    SHOWN_WORDS,
    'End of the note.]',
  ]
  return `${lines.join('\n')}\n\n`
}
