export { Glance } from './glance'
export { glanceMethods } from './methods'
