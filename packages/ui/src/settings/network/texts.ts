/**
 * Holds the wording of the team network settings; `team` joins the names and the counts into one
 * status line.
 */
export const NETWORK_COPY = {
  title: '팀 네트워크',
  lead: '이 PC의 AI 대화가 팀원의 AI와 메시지를 주고받아요. 바깥으로 나가는 메시지는 매번 물어봐요.',
  notInstalled: '이 PC에 pelmoria-network가 없어요 — 앱과 함께 설치돼요. 앱을 다시 설치해 주세요',
  notRunning: '네트워크가 꺼져 있어요 — 팀에 들어가면 켜져요',
  noTeam: '아직 팀이 없어요',
  team: (team: string, me: string, machines: number, sessions: number) =>
    `${team} · 나: ${me} · PC ${machines}대 · 대화 ${sessions}개`,
} as const
