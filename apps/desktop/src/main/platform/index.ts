export { createDesktopPlatform } from './browser-platform'
export * from './desktop-platform'
export { centred, overlap, primaryDisplay } from './displays'
export { applicationDataFolder } from './os/person-folders'
