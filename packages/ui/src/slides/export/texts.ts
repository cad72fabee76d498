import { DECK_EXPORT_COPY } from '@pelmoria/contract'

export const WEB_EXPORT_COPY = {
  ...DECK_EXPORT_COPY,
  html: 'HTML로 내보내기',
  htmlHint: '한 파일로 브라우저에서 발표해요',
  progress: (done: number, total: number) => `HTML 만드는 중 · ${done}/${total}장`,
  cancel: '그만두기',
  done: (fileName: string) => `${fileName}을 내려받았어요`,
  inApp: '앱에서는 아직 파일로 받을 수 없어요 · 브라우저에서 열어 내보내 주세요',
}
