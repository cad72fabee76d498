/**
 * Holds the Korean texts of the settings screen and its menu, along with those of the cards that
 * only point to another screen.
 */
export const SETTINGS_COPY = {
  title: '설정',
  menu: '설정 메뉴',
  back: '대화로 돌아가기',
  unaskedToo: '단, 승인이 ‘모두 허용’이면 묻지 않고 바로 해요 · "승인"에서 바꿀 수 있어요',
  vaultMoved: '사이트 로그인과 API 키는 왼쪽 목록의 비밀 보관함에서 다뤄요.',
  openVault: '비밀 보관함 열기',
  appsLink: 'ImagePelmoria·VideoPelmoria',
  appsTitle: 'ImagePelmoria · VideoPelmoria',
  appsMoved: '설치와 설정(모델 키, 지출 한도, 로컬 GPU 워커, ffmpeg)은 앱 화면에서 해요.',
  openApps: '앱 화면 열기',
  clearKeyQuestion: {
    text: '이 PC에서 지울까요?',
    detail: '되돌릴 수 없어요 · 다시 쓰려면 새로 넣어야 해요',
  },
} as const
