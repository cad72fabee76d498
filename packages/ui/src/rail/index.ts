export { Rail } from './rail'
