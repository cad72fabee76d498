export { SlidesButton, SlidesSheet } from './tab/slides-button'
export { type ChatSlides, useChatSlides } from './tab/use-chat-slides'
