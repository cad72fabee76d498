import type { UpdateStatus } from '@pelmoria/contract'

/** The local time as "09:05". */
const clock = (time: number): string => new Date(time).toTimeString().slice(0, 5)

/** Why the application does not update itself. */
const offLine = ({ why, next = '' }: UpdateStatus): string => {
  switch (why) {
    case 'portable':
      return '압축판(zip)이라 스스로 업데이트할 수 없어요. 설치 파일로 한 번 설치하면 그다음부터 알아서 업데이트돼요.'
    case 'store':
      return 'Microsoft Store에서 설치한 앱이에요. 업데이트는 Store가 알아서 해요.'
    case 'install-failed':
      return `새 버전 ${next} 설치가 끝나지 않았어요. 다시 꺼지지 않도록 자동 업데이트를 멈췄어요. 설치 파일을 받아 직접 설치해 주세요.`
    default:
      return '개발용 실행이라 업데이트하지 않아요.'
  }
}

const line = (status: UpdateStatus): string => {
  const { state, next = '', percent = 0, checkedAt, message = '' } = status
  switch (state) {
    case 'off':
      return offLine(status)
    case 'idle':
      return '켜진 뒤 곧 새 버전을 확인해요. 그 뒤로 4시간마다 확인해요.'
    case 'checking':
      return '새 버전을 확인하는 중…'
    case 'latest':
      return checkedAt === undefined ? '최신 버전이에요' : `최신 버전이에요 · ${clock(checkedAt)}에 확인`
    case 'downloading':
      return `새 버전 ${next} 받는 중 ${percent}%`
    case 'ready':
      return `새 버전 ${next}이(가) 준비됐어요. 일이 없을 때 알아서 바뀌고, 지금 바로 다시 시작해도 돼요(하던 대화는 이어져요).`
    case 'error':
      return `확인하지 못했어요 · ${message}`
  }
}

const requiredText = ({ state, next = '', percent = 0 }: UpdateStatus): string => {
  switch (state) {
    case 'ready':
      return `이 버전으로는 pelmoria 서버에 연결할 수 없어요. 새 버전 ${next}이(가) 준비됐으니 다시 시작해 주세요.`
    case 'downloading':
      return `이 버전으로는 pelmoria 서버에 연결할 수 없어요. 새 버전을 받는 중이에요 ${percent}%`
    case 'off':
    case 'error':
      return '이 버전으로는 pelmoria 서버에 연결할 수 없어요. 새 버전을 받아 설치해 주세요.'
    default:
      return '이 버전으로는 pelmoria 서버에 연결할 수 없어요. 새 버전을 찾는 중이에요.'
  }
}

export const UPDATE_COPY = {
  title: '앱 업데이트',
  version: (version: string) => `지금 버전 ${version}`,
  check: '업데이트 확인',
  restart: '다시 시작해서 업데이트',
  restartNow: '지금 다시 시작',
  getInstaller: '설치 파일 받기',
  banner: (next = '') => `새 버전 ${next}이(가) 준비됐어요 — 일이 없을 때 알아서 바뀌어요`,
  requiredTitle: '업데이트가 필요해요',
  required: requiredText,
  line,
}
