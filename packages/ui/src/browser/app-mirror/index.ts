export { AppStripButton, AppStripTabs, AppView, OpenAppButton } from './app-views'
export { useAppTabs } from './use-app-tabs'
