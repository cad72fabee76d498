export { startAgentDesktop } from './program'
