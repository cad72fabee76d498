export { panelSelf } from './panel/panel-self'
export { Rail } from './rail'
export type { OpenTab, PanelBodyProps, RailProps, RailTab, RailTabStatus, TabBodyProps } from './rail-tab'
