export { createDesktopPlatform } from './browser-platform'
export * from './desktop-platform'
export { applicationDataFolder } from './os/person-folders'
