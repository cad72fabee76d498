export { Rail } from './rail'
export type { RailProps, RailTab, RailTabStatus } from './rail-tab'
