export const DOWNLOAD_BUTTONS = ['취소', '이 파일만 받기', '이 사이트 파일 모두 받기']

export const DOWNLOAD_COPY = {
  ask: (name: string) => `파일을 받을까요? · ${name}`,
  where: '다운로드 폴더에 저장해요.',
  wholeSite: (site: string) =>
    ` 「모두 받기」를 누르면 이 대화에서 ${site} 페이지가 받는 파일은 앱을 끌 때까지 묻지 않고 받아요.`,
  failed: (name: string) => `파일을 받지 못했어요 · ${name}`,
  ok: '확인',
} as const

export const MIC_COPY = {
  ask: 'Google Meet이 마이크를 쓰려고 해요',
  detail:
    '허용하면 이 탭이 Meet에 있는 동안 여기서 말할 수 있어요. 직접 연 회의가 맞는지 주소를 확인해 주세요. 카메라는 켜지지 않아요.',
  decline: '거절',
  allow: '허용',
} as const

export const SAVE_OFFER_COPY = {
  ended: '이 제안은 이미 끝났어요',
  noVault: '비밀 보관함을 쓸 수 없어서 저장하지 않았어요',
} as const
