export { skillsDir } from './list-skills'
