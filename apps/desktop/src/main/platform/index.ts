export { applicationDataFolder } from './application-data-folder'
export { createDesktopPlatform } from './browser-platform'
export * from './desktop-platform'
