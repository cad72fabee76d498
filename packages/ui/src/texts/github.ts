/*
 * Supplies the strings for signing in to GitHub, importing repositories and linking a team, which
 * `UI` spreads next to those of other areas. Entries that take a code or a login leave the choice
 * of particle to `withParticle`.
 */
import { withParticle } from '@pelmoria/contract'

/** The shared texts of the GitHub sign-in and import. */
export const githubTexts = {
  fromGithub: 'GitHub에서 가져오기',
  ghNotInstalled: '이 PC에 gh가 없어요 — 설치하면 GitHub 레포를 가져오고 PR을 볼 수 있어요',
  ghLogin: 'GitHub에 로그인하기',
  ghCode: (code: string) => `코드 ${withParticle(code, '를')} GitHub 로그인 페이지에 넣어 주세요`,
  ghOpenLogin: 'GitHub 로그인 페이지 열기',
  ghConnected: (login: string) => `${withParticle(login, '으로')} 연결됨`,
  ghTeam: 'GitHub 팀 연결',
  ghTeamHint: 'GitHub 계정을 pelmoria에 연결하면 같은 조직 사람들과 프로젝트 방을 함께 써요',
  ghTeamConnect: 'GitHub 팀 연결하기',
  ghTeamLinked: (login: string) => `${withParticle(login, '으로')} 팀 연결됨`,
  ghTeamDisconnect: '연결 끊기',
  ghOwner: '소유자',
  ghSearch: '레포 찾기',
  ghCloning: '가져오는 중…',
} as const
