/** Why the view of a tool server cannot be shown or served. */
export const APPS_HOST_COPY = {
  noView: '이 앱 화면을 찾지 못했어요',
  notUi: '앱 화면은 ui:// 주소만 열 수 있어요',
  tooBig: '앱 화면이 너무 커서 열지 않았어요',
  resting: '이 대화가 쉬고 있어서 앱에 연결돼 있지 않아요 · 메시지를 하나 보내면 다시 연결돼요',
  notForView: '이 도구는 앱 화면에서 부를 수 없어요',
  unsupported: '이 Claude Code에서는 앱 화면을 열 수 없어요 · Claude Code를 업데이트해 주세요',
  slow: '앱이 제때 답하지 않았어요 · 다시 불러와 주세요',
} as const
