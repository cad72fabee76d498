export { DocsButton, DocsDialog } from './docs-button'
export { useChatDocs } from './use-chat-docs'
export type { DocPick } from './use-docs'
