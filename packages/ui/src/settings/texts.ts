export const SETTINGS_COPY = {
  title: '설정',
  menu: '설정 메뉴',
  back: '대화로 돌아가기',
} as const
