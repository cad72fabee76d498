/**
 * Holds the sidebar's Korean wording; `as const` keeps the strings as literal types and the
 * entries read-only.
 */
export const SIDEBAR_COPY = {
  conversations: '대화 목록',
  foldSidebar: '사이드바 접기',
  unfoldSidebar: '사이드바 펼치기',
  settings: '설정',
  assistantRoom: '나만 보는 방',

  view: '보기',
  viewPriority: '중요도',
  viewProject: '프로젝트',
  // Includes the project's name, so that the star buttons of different rows can be told apart by
  // label alone.
  star: (name: string) => `중요 표시: ${name}`,
  unstar: (name: string) => `중요 표시 빼기: ${name}`,
  remove: '지우기',

  matrix: '아이젠하워 매트릭스',
  urgent: '급함',
  notUrgent: '급하지 않음',
  important: '중요',
  lessImportant: '덜 중요',
  quadrants: {
    now: { name: '지금 하기', hint: '중요하고 급한 프로젝트' },
    plan: { name: '계획', hint: '중요하지만 급하지 않은 프로젝트' },
    quick: { name: '빨리 처리', hint: '급하지만 덜 중요한 프로젝트' },
    later: { name: '나중에', hint: '급하지도 중요하지도 않은 프로젝트' },
  },
  // Expects a hint without a final period, since it adds one before the drop instruction.
  quadrantDrop: (hint: string) => `${hint}. 프로젝트를 끌어 놓으면 이 칸으로 옮겨져요`,
  unknownMark: {
    starred: '이 PC 앱은 중요 표시를 아직 몰라요. 업데이트하면 프로젝트에 별을 달 수 있어요.',
    urgent: '이 PC 앱은 급함 표시를 아직 몰라요. 업데이트하면 프로젝트를 급한 칸으로 옮길 수 있어요.',
  },
  quadrantEmpty: '없어요',
  showAll: '모두 보기',
} as const
