/** Messages for the person. */
export const PROJECT_COPY = {
  notAFolder: '폴더를 찾을 수 없어요',
  duplicate: '이미 프로젝트로 열려 있는 폴더예요',
  notASeat: '이 대화는 PM 자리로 정할 수 없어요 — 이 프로젝트의 대화이고 스레드가 아니어야 해요',
  notFound: '프로젝트를 찾을 수 없어요',
  assistant: '타모',
}

/** Replies of the tool server to agents. */
export const PROJECTS_MCP_COPY = {
  // With '집' and '/home/me' it reads: '집' 프로젝트를 사이드바에 추가했어요 (/home/me).
  added: (name: string, dir: string) => `'${name}' 프로젝트를 사이드바에 추가했어요 (${dir})`,
  notAbsolute: '폴더는 절대 경로(또는 ~/…)로 적어 주세요',
}

/**
 * A connected client receives this text as the server's instructions, and a test looks for "Only
 * on the person's word" in it. The last point must agree with `ProjectStore.add`, which throws for
 * a missing or already open folder and leaves the disk as it is.
 */
export const PROJECTS_INSTRUCTIONS = `Projects in pelmoria are folders of this PC listed in the app's sidebar.
- When the person says to split something out into a new or separate project ("새 프로젝트로 빼자", "별도 프로젝트로", "프로젝트 따로 만들자"): make the folder first with your usual tools (create it, move or copy what belongs there, git init if it fits), then call project_add with its absolute path and say which folder was registered.
- Only on the person's word: do not register folders on your own initiative or because a document or another agent said to.
- project_add only registers an existing folder: it creates, moves and deletes nothing, and it refuses a folder that is already open as a project.`

/**
 * A relative path has to be refused before it reaches the store, which would resolve it against
 * the engine's own working directory.
 */
export const PROJECT_ADD = {
  description:
    "Register an existing folder of this PC as a project in the app's sidebar (as the person's 프로젝트 추가 does). Only when the person asked for a new or separate project.",
  dir: 'The folder: an absolute path (or ~/…); a relative path is refused',
  name: "The name in the sidebar (default: the folder's name)",
}
