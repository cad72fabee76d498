/*
 * Builds the Korean sentences that tell a person why a mod, its manifest or its project file was
 * refused. Fixed refusals are plain strings, and those that depend on a name or limit are
 * functions. The allowed places, data kinds and icons are joined from the contract's arrays, so
 * these sentences follow a change to those arrays.
 */
import { MOD_DATA, MOD_ICONS, MOD_PLACES } from '@pelmoria/contract'

export const MODS_COPY = {
  notJson: 'mod.json을 JSON으로 읽을 수 없어요.',
  notObject: 'mod.json은 { … } 객체여야 해요.',
  // Both forms of the particle are written, as in 이(가), because the right one depends on the last
  // sound of a name known only at run time.
  tooBig: (file: string) => `${file}이(가) 너무 커요.`,
  unknownKey: (key: string, keys: readonly string[]) =>
    `mod.json에 쓸 수 없는 항목이 있어요: ${key} (쓸 수 있는 것: ${keys.join(', ')})`,
  missingKey: (key: string) => `mod.json에 ${key}이(가) 없어요.`,
  // The lower bound 1 is fixed in the sentence and only the upper one is passed in: a max of 40
  // reads "1~40자".
  badText: (key: string, max: number) => `${key}은(는) 한 줄 글자(1~${max}자)여야 해요.`,
  badPlace: `자리(place)는 ${MOD_PLACES.join('·')} 가운데 하나여야 해요.`,
  badData: (kind: string) => `받을 수 없는 데이터예요: ${kind} (받을 수 있는 것: ${MOD_DATA.join(', ')})`,
  dataNotList: 'data는 받을 데이터 이름의 목록이어야 해요.',
  dataTwice: (kind: string) => `data에 ${kind}가 두 번 있어요.`,
  badIcon: (icon: string) => `쓸 수 없는 아이콘이에요: ${icon} (쓸 수 있는 것: ${MOD_ICONS.join(', ')})`,
  badFolder: '모드 폴더 이름은 영어 소문자·숫자·-만 쓸 수 있어요(40자까지).',
  notFolder: '모드는 폴더여야 해요(링크는 읽지 않아요).',
  link: (file: string) => `${file}이(가) 링크예요. 모드 파일은 링크로 둘 수 없어요.`,
  noView: 'view.html이 없어요.',
  noManifest: 'mod.json이 없어요.',
  commandOnly: 'command·text는 자리(place)가 command일 때만 쓸 수 있어요.',
  badCommand:
    '명령 이름(command)은 영어 소문자나 한글로 시작하고, 영어 소문자·한글·숫자·-로 16자까지예요(/ 없이).',
  badCommandText: (max: number) =>
    `text는 입력창에 넣을 글(1~${max}자)이어야 해요. 줄바꿈과 탭 말고 다른 제어 문자는 쓸 수 없어요.`,
  commandData: '명령 모드는 데이터를 받지 않아요. data는 []로 두세요.',
  noFile: 'data에 project-file이 있으면 file(프로젝트 안 파일의 상대 경로)이 있어야 해요.',
  fileUnused: 'file은 data에 project-file이 있을 때만 쓸 수 있어요.',
  // Adds the slash itself, so pass the bare name: "help" becomes "/help".
  reserved: (name: string) =>
    `/${name}은(는) Claude Code나 이 프로젝트가 이미 쓰는 명령이에요. 다른 이름을 골라 주세요.`,
  commandTaken: (name: string) => `/${name}은(는) 다른 모드가 이미 쓰고 있어요.`,

  notFound: '모드를 찾을 수 없거나 읽을 수 없어요',
  allOff: '설정 › 모드에서 모두 꺼 두었어요. 거기서 모두 끄기를 풀면 켤 수 있어요.',
  changedSinceShown: '모드가 받는 데이터 목록이 그 사이 바뀌었어요. 새 목록을 확인하고 다시 켜 주세요.',
  notOn: '켜져 있지 않은 모드예요',
  personalGroup: '내 모드(이 PC)',
  assistantGroup: '타모',
} as const

export const PROJECT_FILE_COPY = {
  badPath:
    '파일 경로(file)는 프로젝트 안의 상대 경로여야 해요(예: docs/STATUS.md). 절대 경로·..·숨김 폴더·역슬래시는 쓸 수 없어요.',
  secretName: '비밀값이 들어 있을 만한 파일(.env, 키, credential·secret 이름)은 모드에 줄 수 없어요.',
  missing: '파일이 없어요.',
  link: '경로에 링크가 있어서 읽지 않아요.',
  outside: '프로젝트 폴더 밖의 파일이라 읽지 않아요.',
  notPlain: '보통 파일이 아니라서 읽지 않아요.',
  // Takes the limit in KiB, so a caller that holds bytes divides by 1024 first.
  tooBig: (kib: number) => `파일이 너무 커요(${kib}KB까지).`,
  binary: '글 파일이 아니라서 읽지 않아요.',
  secretText: '비밀값으로 보이는 내용이 있어서 보내지 않아요.',
} as const
