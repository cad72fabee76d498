/**
 * Holds the Korean texts of the skills card, including one message for each status that has no
 * list to show.
 */
export const SKILLS_COPY = {
  title: '스킬',
  lead: '이 PC에 직접 설치한 스킬이에요. 대화 입력창에서 /를 치면 골라 쓸 수 있어요.',
  // Serves both the header's badge and the title of the bundled group: 3 gives "3개".
  count: (count: number) => `${count}개`,
  empty: '설치한 스킬이 없어요. 스킬 폴더에 <이름>/SKILL.md를 넣으면 여기에 보여요.',
  oldPc: '이 PC의 pelmoria가 옛 버전이라 스킬 목록을 보여 줄 수 없어요 · PC 앱을 업데이트해 주세요',
  failed: '스킬 목록을 읽지 못했어요',
  loading: '읽는 중…',
  noDescription: '설명 없음',
  menuOnly: 'AI만 써요 · / 메뉴에 없음',
  reload: '다시 읽기',
  mine: '내가 설치한 스킬',
  bundled: 'pelmoria 기본 스킬',
  bundledLead:
    '앱에 들어 있어서 따로 설치하지 않아도 돼요. AI가 필요할 때 알아서 쓰고, 입력창에 그대로 쳐서 부를 수도 있어요.',
} as const
