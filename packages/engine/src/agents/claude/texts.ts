export const claudeTexts = {
  notFound: 'Claude Code를 찾지 못했어요. 처음 설정 화면에서 Claude Code를 설치한 뒤 다시 해 주세요.',
  noAppViews: '이 Claude Code에서는 앱 화면을 열 수 없어요',
  edited: '고친 입력으로는 이 명령을 실행할 수 없어서 거절했어요',
  newSettings: '이 폴더의 설정이 바뀌었어요 · 다음에 시작할 때 물어볼게요',
  checkFailed: '도구 검사가 실패해 거절했어요',
  serverDown: 'Claude 서버가 지금 답하지 못해요 · 잠시 뒤 다시 시켜 주세요',
  noConnection: 'Claude에 연결하지 못했어요 · 인터넷 연결을 확인한 뒤 다시 시켜 주세요',
  retrying: 'Claude에 연결되지 않아 다시 해 보고 있어요 · 인터넷, VPN, 프록시를 확인해 주세요',
  noCredit: 'Claude 크레딧이 모자라요 · 충전한 뒤 다시 시켜 주세요',
  keyLimit: (day: string) =>
    `Claude API 키에 정해 둔 사용 한도에 닿았어요 · ${day}부터 다시 쓸 수 있고, 한도는 Claude Console에서 바꿔요`,
  busy: 'Claude가 지금 요청을 더 받지 못해요 · 사용 한도와는 상관없으니 잠시 뒤 다시 시켜 주세요',
  longContext:
    '이 계정에서 긴 대화(1M)용 모델을 쓰려면 추가 사용량을 켜야 해요 · claude.ai 설정의 사용량에서 켜거나 Claude Code의 모델을 바꿔 주세요',
  noModel: '이 계정에서는 고른 Claude 모델을 쓸 수 없어요 · Claude Code의 모델을 바꾼 뒤 다시 시켜 주세요',
  tooLong: '대화와 첨부가 너무 길어서 AI가 다 읽지 못해요 · 새 대화에서 나누어 시켜 주세요',
  readsTooMuch:
    'AI가 읽은 파일이나 명령의 결과가 너무 커서 대화를 줄여도 자리가 모자라요 · 나누어 읽으라고 해 주세요',
  answerTooLong: '답이 길이 한도에 닿아 중간에 멈췄어요 · 나누어서 시켜 주세요',
  refused: 'Claude가 이 요청에 답하기를 거절했어요 · 다르게 말하거나 새 대화에서 시켜 주세요',
  codeModeTooOld: (version: string, needed: string) =>
    `이 PC의 Claude Code(${version})는 코드 모드를 켤 수 없어요 — ${needed} 이상이 필요해요`,
}
