import { useEffect, useRef, useState } from 'react'
import { Button, fieldClass, Labelled, Menu, MenuItem, mayTakeFocus, usePopup } from '../kit'
import { Row, Sample } from './sample'

const LATE_MS = 300
const EXIT_MS = 200

/** Demonstrates `followInputRules` and its attributes in an imitated conversation with a tool. */
export const Presses = () => {
  const [saved, setSaved] = useState('')
  const [count, setCount] = useState(0)
  const [card, setCard] = useState(1)
  const [held, setHeld] = useState(0)
  const [late, setLate] = useState(false)
  const [open, setOpen] = useState(false)
  const menu = usePopup('menu')
  const openLate = () => {
    setLate(false)
    setTimeout(() => setLate(true), LATE_MS)
  }
  return (
    <Sample title="누른 뒤의 키보드">
      <div data-conversation className="flex flex-col gap-4">
        <Row>
          <Labelled label="메모">
            <input onFocus={({ target }) => target.select()} className={fieldClass()} />
          </Labelled>
          <Labelled label="떠날 때 저장">
            <input
              data-saves-on-leave
              onBlur={({ target }) => setSaved(target.value)}
              className={fieldClass()}
            />
          </Labelled>
          <output aria-label="저장됨">{saved}</output>
        </Row>
        <Row>
          <Button>버튼</Button>
          <Button draggable>끌리는 버튼</Button>
          <a href="#presses" className="text-sm underline">
            링크
          </a>
          <select aria-label="고르기" className={fieldClass('w-auto')}>
            <option>하나</option>
            <option>둘</option>
          </select>
          <Button {...menu.button}>메뉴</Button>
          <Menu popup={menu} label="메뉴의 것">
            <MenuItem>고를 것</MenuItem>
          </Menu>
          <Button data-repeats onClick={() => setCount(count + 1)}>
            더하기
          </Button>
          <output aria-label="더한 수">{count}</output>
          {/* After a click, the next card's button appears under the pointer. */}
          <Button
            key={card}
            onPointerDown={() => setHeld(held + 1)}
            onClick={() => setCard(card + 1)}
          >{`카드 ${card} 답하기`}</Button>
          <output aria-label="눌린 카드">{held}</output>
        </Row>
        <Row>
          <Button data-opens="late" onClick={openLate}>
            늦은 칸 열기
          </Button>
          <Button onClick={openLate}>칸이 저절로 열림</Button>
          {late && <LateField />}
          <Button onClick={() => setOpen(true)}>패널 열기</Button>
          {open && <Panel onClose={() => setOpen(false)} />}
        </Row>
        <section data-rail-tab="presses" aria-label="도구" className="flex flex-col gap-2">
          <Row>
            <Button>도구 버튼</Button>
          </Row>
          <div
            data-own-keys
            data-takes-keys
            role="application"
            aria-label="그림판"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it stands for a canvas, which has keys of its own
            tabIndex={0}
            className="flex gap-2 rounded-xl border p-2"
          >
            <Button>조각</Button>
            <div data-takes-keys={false}>
              <Button>조각의 버튼</Button>
            </div>
          </div>
        </section>
        <div data-composer>
          <textarea aria-label="메시지" placeholder="메시지" rows={1} className={fieldClass('resize-none')} />
        </div>
      </div>
    </Sample>
  )
}

const LateField = () => {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (mayTakeFocus()) field.current?.focus()
  }, [])
  return <input ref={field} aria-label="늦은 칸" className={fieldClass('w-32')} />
}

/** After closing, its field stays on the page for a moment, as during an exit animation. */
const Panel = ({ onClose }: { onClose: () => void }) => {
  const [leaving, setLeaving] = useState(false)
  const close = () => {
    setLeaving(true)
    setTimeout(onClose, EXIT_MS)
  }
  return (
    <div inert={leaving} className="flex gap-2 rounded-xl border p-2">
      {/* biome-ignore lint/a11y/noAutofocus: the person has just opened it */}
      <input autoFocus aria-label="패널의 칸" className={fieldClass('w-32')} />
      <Button onClick={close}>패널 닫기</Button>
    </div>
  )
}
