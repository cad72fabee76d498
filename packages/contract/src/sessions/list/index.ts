export { splitHandoffs } from './handoff-chains'
export {
  currentThreadState,
  type Groups,
  isArchived,
  isBusy,
  type ListedSession,
  needsMe,
  threadLive,
  threadStateNow,
} from './listed-session'
export { type LeftOut, type ListRange, neededForList, projectList } from './project-list'
export { ALWAYS_SHOWN, sessionOrder } from './session-order'
export { shownThreads, splitThreads } from './thread-lists'
