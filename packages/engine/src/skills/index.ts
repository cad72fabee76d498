export { agentSkills, skillsDir } from './list-skills'
