export { AppStore } from './app-store'
export { appMethods } from './methods'
export { usedApps } from './used-apps'
