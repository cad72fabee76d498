export { ThreadChip } from './thread-chip'
export {
  type Groups,
  isBusy,
  isCoordinatorView,
  shownThreads,
  splitThreads,
  threadLive,
  threadStateNow,
} from './thread-state'
export { ThreadsNote } from './threads-note'
export { ThreadsTab } from './threads-tab'
export { useThreads } from './use-threads'
