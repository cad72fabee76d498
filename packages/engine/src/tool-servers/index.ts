export { APP_SERVER_ROUTE, type AppServerName, isOwn, type OwnServer } from './app-server-route'
export { projectMcpNames, userMcpNames } from './claude-config'
export { connectorsOffSettings } from './connectors-off'
export { type Gateway, type GatewayOptions, type ServerEntry, startGateway } from './gateway'
export { type Access, GatewayAccess } from './gateway-access'
export { type LoginChild, McpLogin } from './mcp-login'
export { toolServerMethods } from './methods'
export { MODES_SERVER, modesMcpFor } from './modes-server'
export { OpenCalls } from './open-calls'
export { mainRootOf, projectKeys } from './project-keys'
export { connectorsOn, readProjectTools, setConnectors, setProjectTools } from './project-tools'
export { parseMessage } from './read-message'
export { Refusal, refuse } from './refusal'
export { serveMessage } from './serve-message'
export { type ToolResult, toolError, toolTexts } from './tool-result'
export {
  type CommandServer,
  type ToolKit,
  type ToolServer,
  type Tools,
  toolServer,
  toolText,
} from './tool-server'
export { UI_SERVER, uiMcpFor } from './ui-server'
