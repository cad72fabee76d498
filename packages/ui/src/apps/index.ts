export { type Apps, appShown, useApps } from './use-apps'
