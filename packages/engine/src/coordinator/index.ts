export { checkText, cleanTitle, THREAD_TEXT_MAX_BYTES, TITLE_MAX } from './task-text'
export { COORDINATOR_COPY } from './texts'
