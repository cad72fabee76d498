export { AccountSummary } from './account-summary'
export { PANEL_DRAG_TYPE, readPanelDrop, useDragging } from './panel-drag'
export { type ExpandRequest, Sidebar } from './sidebar'
export { useZunState } from './use-zun-state'
