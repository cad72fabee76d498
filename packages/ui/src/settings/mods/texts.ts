/**
 * Holds the wording of the mods settings, including the message for an outdated PC app.
 */
export const MODS_SETTINGS_COPY = {
  title: '모드',
  lead: 'AI가 만든 작은 화면(레일 탭·대화 위 띠·입력창 옆 칩·알림)이에요. 하나씩 켜고 끄거나, 모두 끌 수 있어요. 켜짐 상태는 이 PC에 저장돼요.',
  allOff: '모두 끄기',
  empty: '아직 모드가 없어요. 대화에서 "main보다 뒤처졌으면 대화 위에 알려 줘"처럼 말하면 AI가 만들어요.',
  oldPc: '이 PC의 pelmoria가 옛 버전이라 모드 설정을 보여 줄 수 없어요 · PC 앱을 업데이트해 주세요',
} as const
