/** The words of the sidebar. */
export const sidebarTexts = {
  conversations: '대화 목록',
  foldSidebar: '사이드바 접기',
  unfoldSidebar: '사이드바 펼치기',
  assistantRoom: '나만 보는 방',
  working: '일하는 중',
  waitingBackground: '백그라운드 작업 끝나기를 기다리는 중',
  sessionAsking: (n: number) => `승인 ${n}`,
  sessionFailed: '실패',

  view: '보기',
  viewPriority: '중요도',
  viewProject: '프로젝트',
  addProject: '프로젝트 추가',
  openFolder: '폴더 열기',
  emptyProjects: '폴더 하나를 프로젝트로 열면 그 폴더에서 AI가 일해요',

  folderMissing: '폴더 없음',
  newSession: '새 대화',
  moreSessions: (n: number) => `${n}개 더 보기`,
  fewerSessions: '접기',
  archivedSessions: (n: number) => `보관한 대화 ${n}개`,
  archivedHint:
    '직접 보관했거나 3일 넘게 손대지 않은 대화예요 · 지도의 보관함에서 꺼내거나, 열어서 말을 걸면 돌아와요',
  star: (name: string) => `중요 표시: ${name}`,
  unstar: (name: string) => `중요 표시 빼기: ${name}`,

  removeProject: '프로젝트 닫기',
  removeProjectConfirm: (name: string) => `${name}을(를) 목록에서 닫을까요? 폴더와 파일은 그대로 남아요`,
  removeSession: (title: string) => `대화 삭제: ${title}`,
  removeSessionConfirm: (title: string, busy: boolean) =>
    `"${title}" 대화를 지울까요? 메시지와 첨부가 모두 지워지고 되돌릴 수 없어요${busy ? ' · 하던 일도 멈춰요' : ''}`,
  remove: '지우기',
  cancel: '취소',
  close: '닫기',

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
  quadrantDrop: (hint: string) => `${hint}. 프로젝트를 끌어 놓으면 이 칸으로 옮겨져요`,
  quadrantEmpty: '없어요',
  showAll: '모두 보기',
} as const
