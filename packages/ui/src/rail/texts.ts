import type { PanelTool } from '@pelmoria/contract'
import { OFFICE } from '../office/texts'
import { WORK_COPY } from '../work-files/texts'
import { TODO_COPY } from './todos/texts'

export const RAIL_COPY = {
  rail: '오른쪽 레일',
  tools: '도구',
  moreTools: '도구 더 보기',
  close: '레일 닫기',
  closeTab: (tab: string) => `${tab} 닫기`,
  width: '레일 폭 조절',
  wider: '넓게',
  narrower: '좁게',
} as const

export const PANEL_COPY = {
  label: {
    image: 'ImagePelmoria',
    doc: '문서',
    canvas: '캔버스',
    video: 'VideoPelmoria',
    slides: '발표',
    'slides-editor': 'SlidePelmoria',
  } satisfies Record<PanelTool, string>,
  popOut: '새 창으로 열기',
  isOut: '새 창에서 열려 있어요',
  goThere: '그 창으로 가기',
  returnToRail: '패널로 돌려놓기',
  missing: '이 버전에서는 열 수 없는 도구예요',
} as const

/** The label of each tab, by its id. Kept apart from the tabs' own texts, which load with their bodies. */
export const RAIL_LABEL = {
  todos: TODO_COPY.tab,
  files: '파일',
  doc: PANEL_COPY.label.doc,
  canvas: PANEL_COPY.label.canvas,
  whiteboard: WORK_COPY.board,
  sheet: WORK_COPY.sheet,
  browser: '브라우저',
  'slides-editor': '슬라이드',
  image: PANEL_COPY.label.image,
  video: PANEL_COPY.label.video,
  tax: '세금',
  cards: '명함',
  mail: '메일',
  terminal: '터미널',
  side: '곁질문',
  tasks: '백그라운드',
  office: OFFICE.title,
  info: '정보',
} as const
