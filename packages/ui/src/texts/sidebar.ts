/** The shared texts of the sidebar. */
export const sidebarTexts = {
  dragToSplit: '끌어서 대화 옆에 놓으면 나란히 열려요',
  addProject: '프로젝트 추가',
  openFolder: '폴더 열기',
  emptyProjects: '폴더 하나를 프로젝트로 열면 그 폴더에서 AI가 일해요',
  folderMissing: '폴더 없음',
  newSession: '새 대화',
  moreSessions: (n: number) => `${n}개 더 보기`,
  fewerSessions: '접기',
  archivedRow: (n: number) => `보관한 대화 ${n}개`,
  archivedRowTitle:
    '직접 보관했거나 3일 넘게 손대지 않은 대화예요 · 지도의 보관함에서 꺼내거나, 열어서 말을 걸면 돌아와요',

  pmBadge: 'PM',
  pmBadgeTitle: '이 프로젝트의 PM 자리 · 엔진이 8·12·16·20시에 깨워요',
  pmSet: (title: string) => `PM 자리로 정하기: ${title}`,
  // Turning the role off lasts until the person sets it again, so the label says so before the
  // click.
  pmUnset: (title: string) => `PM 끄기: ${title} · 다시 PM 자리로 정할 때까지 이 프로젝트는 PM이 없어요`,

  waitingBackground: '백그라운드 작업 끝나기를 기다리는 중',
  sessionAsking: (n: number) => `승인 ${n}`,
  sessionFailed: '실패',

  removeProject: '프로젝트 닫기',
  // The warning about lost messages appears only with `hasConversations`. Without it the question
  // just promises that the folder and its files stay, so passing false for a project with
  // conversations would hide the loss.
  removeProjectConfirm: (name: string, hasConversations: boolean) =>
    `${name}을(를) 목록에서 닫을까요? 폴더와 파일은 그대로 남아요${hasConversations ? ' · 대화의 메시지와 첨부는 모두 지워지고 되돌릴 수 없어요' : ''}`,
  removeSession: (title: string) => `대화 삭제: ${title}`,
  // The loss of messages is always stated; `busy` only adds that the running work stops too.
  removeSessionConfirm: (title: string, busy: boolean) =>
    `"${title}" 대화를 지울까요? 메시지와 첨부가 모두 지워지고 되돌릴 수 없어요${busy ? ' · 하던 일도 멈춰요' : ''}`,
  close: '닫기',
} as const
