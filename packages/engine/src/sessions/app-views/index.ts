export { callAppTool, readAppResource, showAppView } from './app-views'
export { APPS_HOST_COPY } from './texts'
