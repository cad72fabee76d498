export { devServerMethods } from './methods'
