export { startBrowserEndpoint } from './browser-endpoint'
export { browserEnv, type EngineBrowser } from './engine-browser'
