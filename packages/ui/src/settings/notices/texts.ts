/**
 * Holds the wording of the notification settings. The section looks texts up by notice kind, so
 * each kind needs its label and a matching `Note` key.
 */
export const NOTICES_COPY = {
  title: '알림',
  note: '이 PC에서 OS 알림을 띄워요. 지금 보고 있는 방이나 대화는 알리지 않아요.',
  rooms: '팀 방 알림',
  roomsNote: '다른 사람이 팀 방이나 1:1에 새 글을 쓰면',
  waits: '내 답이 필요할 때 알림',
  waitsNote: '승인·질문 카드, 메일 답장 보내기, 방 @AI 승인처럼 내가 눌러야 진행될 때',
  popup: '승인 카드 창',
  popupNote:
    '다른 창을 보고 있을 때 승인 카드를 화면 구석에 띄워 그 자리에서 답해요. 켜 두면 그 카드는 OS 알림 대신 이 창으로 와요.',
  blocked:
    '컴퓨터가 알림을 막고 있어요. Mac은 시스템 설정 › 알림 › pelmoria, Windows는 설정 › 시스템 › 알림에서 켜 주세요.',
} as const
