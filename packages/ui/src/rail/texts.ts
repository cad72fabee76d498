import { TODO_COPY } from './todos/texts'

export const RAIL_COPY = {
  rail: '오른쪽 레일',
  tools: '도구',
  close: '레일 닫기',
  closeTab: (tab: string) => `${tab} 닫기`,
} as const

/** The label of each tab, by its id. Kept apart from the tabs' own texts, which load with their bodies. */
export const RAIL_LABEL = {
  todos: TODO_COPY.tab,
  files: '파일',
  side: '곁질문',
  tasks: '백그라운드',
  info: '정보',
} as const
