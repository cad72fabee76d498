import type { AgentSkill } from '../agent'

/** Tells the agent of the skills; the program itself looks for some only in places that are the person's own. */
export const skillsNote = (skills: readonly AgentSkill[] = []): string => {
  if (skills.length === 0) return ''
  const list = skills.map(({ name, description, folder }) => `- ${name} (${folder}): ${description}`)
  return `[Note from the pelmoria app, not from the user: the app shows some files beside this chat, in formats of its own. \
Each folder below has a SKILL.md with the instructions for one kind of work. When a task matches, read that file whole \
first, with a shell command such as "cat", and follow it.
${list.join('\n')}
End of the note.]

`
}
