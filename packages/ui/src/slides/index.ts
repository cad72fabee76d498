export { type ChatSlides, useChatSlides } from './tab/use-chat-slides'
