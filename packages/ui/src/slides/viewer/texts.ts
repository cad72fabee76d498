/**
 * Korean labels and hints for the slide viewer, narrowed to literals by `as const`.
 */
export const VIEWER_COPY = {
  menu: '덱 메뉴',
  edit: '편집',
  exportAs: '내보내기 PDF·PPTX',
  exportPc: 'PDF·PPTX는 PC 앱에서 내보내요',
  notesShow: '메모 펴기',
  notesHide: '메모 접기',
  noNotes: '이 장엔 메모가 없어요',
  loadingSlide: '불러오는 중…',
  modes: '편집기 모드',
  view: '보기',
} as const
