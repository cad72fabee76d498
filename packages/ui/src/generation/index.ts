export { GraphButtons } from './chat/graph-buttons'
export { type ChatGraphs, useChatGraphs } from './chat/use-chat-graphs'
