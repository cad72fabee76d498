export const VAULT_COPY = {
  notHere: '이 대화에서는 비밀 보관함을 쓸 수 없어요',
  network: '다른 에이전트나 팀원이 보낸 일에서는 비밀 보관함을 쓸 수 없어요',
  noTool: '그런 보관함 도구는 없어요',
  noEdit: '보관함 카드는 고쳐서 허용할 수 없어요',
  vaultRunUnpinned:
    '항상 허용: 이 스크립트가 부르는 다른 프로그램(node_modules, PATH의 도구 등)은 고정되지 않아요',
  offerFill: (origin: string, field: string) =>
    `항상 허용 — ${origin}의 ${field === 'password' ? '비밀번호' : '아이디'} 칸`,
  offerRun: '항상 허용 — 이 스크립트를 이 인자로',
}
