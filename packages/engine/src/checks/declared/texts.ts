/**
 * Builds the Korean texts about declared steps; the rerun message sends the assistant to a new
 * worktree if `ref` is set, otherwise to the project folder, and ends with the command.
 */
const code = (text: string) => `\`${text}\``

const PRESSED =
  '이 자동화는 프로젝트의 스크립트가 돌리는 단계예요. 사람이 자동화 화면에서 다시 해 달라고 눌렀어요.'
const REPORT = '끝나면 성공했는지, 실패했으면 출력의 어느 줄 때문인지 짧게 알려 주세요.'

const inFolder = (dir: string) => `프로젝트 폴더 ${code(dir)}에서 아래 명령을 돌려 다시 해 주세요.`

const inNewWorktree = (dir: string, ref: string, sub: string) => {
  // The command's script path is relative to the project folder, while a worktree starts at the
  // repository root.
  const where = sub ? `그 worktree 안의 ${code(sub)} 폴더에서` : '그 worktree에서'
  return [
    `이 단계는 기본 브랜치 ${code(ref)}에 적힌 선언이에요.`,
    `프로젝트 폴더 ${code(dir)}의 체크아웃은 뒤처져 옛 스크립트가 있을 수 있으니 그 폴더에서 바로 돌리지 마세요.`,
    `그 폴더에서 ${code('git fetch')}를 한 뒤 최신 ${code(ref)}에서 새 git worktree를 만들고(예: ${code(`git worktree add --detach <새 폴더> ${ref}`)}), ${where} 아래 명령을 돌려 다시 해 주세요.`,
    '프로젝트의 릴리스 규칙(AGENTS.md 등)이 있으면 따르세요.',
  ].join(' ')
}

export const DECLARED_COPY = {
  after: (title: string) => `${title}이(가) 끝난 뒤`,
  // Leaves out a null version and exit code 0: "1.2" with 1 gives "1.2 · exit 1", null with 0 an
  // empty string.
  detail: (version: string | null, exit: number) =>
    [version, exit !== 0 && `exit ${exit}`].filter(Boolean).join(' · '),
  /** The message that asks the assistant to run a step again. */
  rerun: (dir: string, rerun: string, ref: string | null, sub: string) =>
    `${PRESSED}\n\n${ref ? inNewWorktree(dir, ref, sub) : inFolder(dir)} ${REPORT}\n\n\`\`\`sh\n${rerun}\n\`\`\``,
}
