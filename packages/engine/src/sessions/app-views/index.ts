export { callAppTool, readAppResource, showAppView } from './app-views'
