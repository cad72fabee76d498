export const BOOT_COPY = {
  quit: '끝내기',
  quitAsk: 'pelmoria를 끝낼까요?',
  quitCuts:
    '지금 하는 녹음, 내보내기, 다운로드, 터미널 명령은 끊겨요. AI의 일은 다음에 켤 때 이어서 해요 · 그만두게 하려면 먼저 대화에서 멈추세요',
  checking: '필요한 것을 확인하고 있어요…',

  notConnected: 'pelmoria 앱과 연결되지 않은 창이에요',
  notConnectedRunning: 'pelmoria가 켜져 있으면 알림 영역의 pelmoria 아이콘을 눌러 주세요.',
  notConnectedStopped: '꺼져 있으면 pelmoria를 받은 폴더의 터미널에서 이 명령을 실행해 주세요.',
  notConnectedClose: '새 창이 열리면 이 창은 닫아도 돼요.',
} as const
