export { panelSelf } from './panel/panel-self'
export { Rail } from './rail'
export type { OpenTab, PanelBodyProps, RailProps, RailTab, TabBodyProps, ToolButtonProps } from './rail-tab'
