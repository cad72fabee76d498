export { type ChatGraphs, useChatGraphs } from './chat/use-chat-graphs'
