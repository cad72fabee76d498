export { type ChatDocs, useChatDocs } from './use-chat-docs'
