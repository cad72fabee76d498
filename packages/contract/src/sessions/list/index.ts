export { splitHandoffs } from './handoff-chains'
export {
  type Groups,
  isArchived,
  isBusy,
  type ListedSession,
  needsMe,
  stateWhile,
  threadLive,
  threadStateNow,
} from './listed-session'
export { type LeftOut, type ListRange, neededForList, projectList } from './project-list'
export { ALWAYS_SHOWN, sessionOrder } from './session-order'
export { shownThreads, splitThreads } from './thread-lists'
