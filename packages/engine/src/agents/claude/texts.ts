export const claudeTexts = {
  notFound: 'Claude Code를 찾지 못했어요. 처음 설정 화면에서 Claude Code를 설치한 뒤 다시 해 주세요.',
  noAppViews: '이 Claude Code에서는 앱 화면을 열 수 없어요',
  checkFailed: '도구 검사가 실패해 거절했어요',
  codeModeTooOld: (version: string, needed: string) =>
    `이 PC의 Claude Code(${version})는 코드 모드를 켤 수 없어요 — ${needed} 이상이 필요해요`,
}
