import { useState } from 'react'
import { Button, Disclosure, fieldClass, glassClass, Slider, Switch, tickClass } from '../kit'
import { Sample } from './sample'

export const Surfaces = () => (
  <Sample title="입력과 표면">
    <input className={fieldClass()} aria-label="이름" placeholder="이름을 적어 주세요" />
    <textarea
      className={fieldClass('min-h-16')}
      aria-label="메모"
      defaultValue="내일 오전까지 초안을 보내 주세요."
    />
    <div className="flex gap-2">
      <select className={fieldClass()} aria-label="언어">
        <option>한국어</option>
      </select>
      <input className={fieldClass()} aria-label="잘못된 값" aria-invalid="true" defaultValue="잘못된 주소" />
      <input className={fieldClass()} aria-label="잠긴 값" disabled defaultValue="바꿀 수 없어요" />
    </div>
    <Disclosure label="자세히 보기" openLabel="접기">
      <p className="pt-1 text-sm">접어 둔 내용이에요</p>
    </Disclosure>
    <div>
      <Switch defaultChecked>기다리는 일이 생기면 알리기</Switch>
      <Switch>작은 창으로 띄우기</Switch>
      <label className="flex items-center gap-2 text-sm">
        <input type="checkbox" defaultChecked className={tickClass()} />
        끝낸 일도 보기
      </label>
      <Volume />
    </div>
    <div className="relative overflow-hidden rounded-xl bg-muted p-4">
      <div aria-hidden="true" className="absolute top-2 left-10 size-24 rounded-full bg-accent" />
      <div aria-hidden="true" className="absolute top-6 right-24 size-20 rounded-full bg-info" />
      <div className={glassClass('relative flex items-center justify-between rounded-xl p-3 text-sm')}>
        뒤에 놓인 것이 은은하게 비쳐요
        <Button size="sm" variant="primary">
          알겠어요
        </Button>
      </div>
    </div>
    <div className="rounded-xl border border-border p-4 text-sm shadow-float">
      떠 있는 표면에만 그림자가 있어요
    </div>
  </Sample>
)

const Volume = () => {
  const [volume, setVolume] = useState(0.4)
  return (
    <Slider min={0} max={1} step={0.05} value={volume} onChange={setVolume}>
      소리 크기
    </Slider>
  )
}
