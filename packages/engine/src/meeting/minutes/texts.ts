export const MINUTES_COPY = {
  /** The name of the folder, and of a file whose title has no usable characters. */
  name: '회의록',
  speaker: (n: number) => `화자 ${n + 1}`,
  when: (when: string) => `**일시** ${when}`,
  spoke: (name: string, minutes: number) => `${name} ${minutes}분`,
  speakers: (shares: string[]) => `**말한 사람** ${shares.join(' · ')}`,
  gaps: (count: number) => `녹음에 끊김이 있었어요 (${count}회)`,
  cut: '파일을 가져오다가 끊겨서 앞부분만 있어요',
  transcribedHere: '받아쓰기: 이 PC에서',
  origin: '이 문서는 녹음에서 자동으로 만들어졌어요. 녹음 파일은 녹음한 PC에만 있어요.',
  notes: '## 메모',
  conversation: '## 대화',
  noSpeech: '말소리를 찾지 못했어요',
  note: (clock: string, text: string) => `> 📝 **메모 ${clock}** ${text}`,
}
