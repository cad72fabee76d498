/**
 * Holds the Korean texts that the person gets to read: reasons for a refusal, and the parts of
 * cards and posts. `resolve` returns a reason as `why`, and `failed` wraps it into a post. The
 * tests of whole runs spell out several of these texts, so rewording one can mean changing them as
 * well.
 */
export const EVOLVE_COPY = {
  // `why` is one of the reasons below or the message of a caught error.
  failed: (project: string, why: string) => `${project}: 반영하지 못했어요 — ${why}`,
  badTarget:
    '고칠 수 있는 파일이 아니에요 (AGENTS.md, CLAUDE.md, .claude의 스킬·hook·설정·명령, scripts/, package.json, 린트 설정·lint/, 테스트 파일만)',
  needsCard: '실행되는 파일은 승인 카드로만 고쳐요',
  json: 'JSON으로 읽히지 않아요',
  jsonKeys: (key: string) =>
    `이 파일은 "${key}"만 고칠 수 있어요 — 다른 설정(권한·환경 변수 등)은 그대로여야 해요`,
  jsonShape: (key: string) =>
    `"${key}"의 모양이 맞지 않아요 — 틀리면 Claude Code가 이 설정 파일을 통째로 건너뛰어요(권한 규칙도 함께)`,
  codeLong: '실행되는 파일은 바뀌는 내용이 카드에 다 보일 만큼만 고쳐요 — 더 작게 나눠 주세요',
  runs: '실행되는 파일이에요 — 승인하면 다음 세션부터 이 내용이 실행돼요. 바뀌는 내용을 꼭 읽어 주세요.',
  changed: '그사이 파일이 바뀌었어요. 다음 정리 때 다시 만들어 볼게요',
  link: '링크(symlink)를 따라가 쓰지 않아요',
  unreadable: '지금 있는 파일을 UTF-8 글로 읽을 수 없어서 고치지 않아요',
  empty: '내용이 비었거나 너무 길어요',
  skillHead:
    '스킬 파일은 name·description 한 줄씩만 있는 머리말(---)로 시작해야 해요 (hooks·allowed-tools 같은 설정, 셸 명령 문법은 안 받아요)',
  claudeMd:
    'CLAUDE.md가 AGENTS.md를 불러와야 해요 (@AGENTS.md 줄) — 그 줄이 없으면 규칙을 아무도 읽지 않아요',
  // The Korean locale groups digits, so 6000 is shown as "6,000".
  rulesLong: (max: number) =>
    `규칙 파일이 ${max.toLocaleString('ko-KR')}자를 넘어요 — 긴 절차는 스킬로 옮겨 주세요`,
  ruleBig: '규칙 하나에 비해 너무 길어요 — 한 번에 규칙 하나씩 고쳐요',

  heading: (project: string, title: string, file: string) => `교훈 정리 · ${project}: ${title} — ${file}`,
  basis: (lessons: number) => `근거: 반복된 교훈 ${lessons}개`,
  // `verb` comes from `asking` or `applied`, so the same line can announce the file or report it.
  alsoClaudeMd: (verb: string) =>
    `CLAUDE.md도 ${verb} (\`@AGENTS.md\` 한 줄 — Claude Code는 CLAUDE.md를 읽어요)`,
  more: (where: string) => `…(더 있어요 — ${where})`,
  /** `asking` holds the words of the approval card, `applied` those of the note after the change. */
  asking: {
    create: '을(를) 만들까요?',
    edit: '을(를) 고칠까요?',
    verb: '만들어요',
    rest: '고치기에서 전체를 볼 수 있어요',
  },
  applied: {
    create: '을(를) 만들었어요',
    edit: '을(를) 고쳤어요',
    verb: '만들었어요',
    rest: '파일에서 전체를 볼 수 있어요',
  },
  // Used only when the result of a write brings no `note` of its own.
  written: (project: string, file: string) => `교훈 정리 · ${project}: ${file}을(를) 고쳤어요.`,
}
