/** Inline styles of one moment; they may move, scale and fade, nothing else. */
export interface TransitionStyle {
  opacity?: number
  transform?: string
  transformOrigin?: string
  transition?: string
}

/** Each phase starts in its first style and ends in its active one, which carries the time that it takes. */
export interface TransitionPreset {
  enter: TransitionStyle
  enterActive: TransitionStyle
  leave: TransitionStyle
  leaveActive: TransitionStyle
}

type Offset = number | string

function transitionValue(duration = 250, easing = 'ease-in-out', delay = 0): string {
  const timing = `${duration}ms ${easing} ${delay}ms`
  return `opacity ${timing}, transform ${timing}`
}

function fadePreset(transition: string): TransitionPreset {
  return {
    enter: { opacity: 0 },
    enterActive: { opacity: 1, transition },
    leave: { opacity: 1 },
    leaveActive: { opacity: 0, transition },
  }
}

function popPreset(opacity: number, scale: number, transition = transitionValue()): TransitionPreset {
  return {
    enter: { transform: `scale(${scale})`, opacity: 0, transformOrigin: 'center' },
    enterActive: { transform: 'scale(1)', opacity: 1, transition },
    leave: { transform: 'scale(1)', transformOrigin: 'center' },
    leaveActive: { transform: `scale(${scale})`, opacity, transition },
  }
}

/** Moves without fading. */
function slideFy(x: Offset = 0, y: Offset = 0, transition = transitionValue()): TransitionPreset {
  const away = `translate(${x}, ${y})`
  const home = 'translate(0, 0)'
  return {
    enter: { transform: away },
    enterActive: { transform: home, transition },
    leave: { transform: home },
    leaveActive: { transform: away, transition },
  }
}

function slideFadeFy(x: Offset = 0, y: Offset = 0, transition = transitionValue()): TransitionPreset {
  const slide = slideFy(x, y, transition)
  const fade = fadePreset(transition)
  return {
    enter: { ...fade.enter, ...slide.enter },
    enterActive: { ...fade.enterActive, ...slide.enterActive },
    leave: { ...fade.leave, ...slide.leave },
    leaveActive: { ...fade.leaveActive, ...slide.leaveActive },
  }
}

const antiJitterEnter = fadePreset(transitionValue(150))
const antiJitterLeave = fadePreset(transitionValue(150, 'ease-in-out', 150))

/** Names of slides say where the element goes to: "Top" comes from below. */
export const TRANSITION_PRESETS = Object.freeze({
  fade: fadePreset(transitionValue()),
  fadeQuick: fadePreset(transitionValue(200)),
  fadeSuperQuick: fadePreset(transitionValue(150)),
  fadeSlow: fadePreset(transitionValue(10_000)),
  delay: fadePreset('opacity 0ms linear 33ms'),
  /** Leaves late, so that something that comes back at once never flickers. */
  antiJitter: { ...antiJitterEnter, leave: antiJitterLeave.leave, leaveActive: antiJitterLeave.leaveActive },
  pop: popPreset(1, 0),
  popFade: popPreset(0, 0),
  popFadeSmall: popPreset(0, 0.96, transitionValue(300)),
  popFadeSuperQuick: popPreset(0, 0.99, transitionValue(200, 'cubic-bezier(0.64, 0.57, 0.67, 1.53)')),
  slideFadeTop: slideFadeFy(0, '100%'),
  slideFadeBottom: slideFadeFy(0, '-100%'),
  slideFadeLeft: slideFadeFy('100%'),
  slideFadeRight: slideFadeFy('-100%'),
  slideFadeTopSmall: slideFadeFy(0, '24px'),
  slideFadeTopSmallQuick: slideFadeFy(0, '24px', transitionValue(150)),
  slideFadeTopSmooth: slideFadeFy(0, '16px'),
  slideFadeBottomSmall: slideFadeFy(0, '-24px'),
  slideFadeBottomSmallQuick: slideFadeFy(0, '-24px', transitionValue(150)),
  slideFadeBottomSmooth: slideFadeFy(0, '-8px'),
  slideFadeLeftSmall: slideFadeFy('24px'),
  slideFadeLeftSmallQuick: slideFadeFy('24px', 0, transitionValue(150)),
  slideFadeLeftSmooth: slideFadeFy('8px'),
  slideFadeLeftSmoothQuick: slideFadeFy('8px', 0, transitionValue(100)),
  slideFadeRightSmall: slideFadeFy('-24px'),
  slideFadeRightSmallQuick: slideFadeFy('-24px', 0, transitionValue(150)),
  slideFadeRightSmooth: slideFadeFy('-8px'),
  slideTop: slideFy(0, '100%'),
  slideTopQuick: slideFy(0, '100%', transitionValue(200)),
  slideBottom: slideFy(0, '-100%'),
  slideBottomQuick: slideFy(0, '-100%', transitionValue(200)),
  slideLeft: slideFy('100%'),
  slideLeftQuick: slideFy('100%', 0, transitionValue(200)),
  slideLeftSmall: slideFy('24px', 0, transitionValue(200)),
  slideRight: slideFy('-100%'),
  slideRightQuick: slideFy('-100%', 0, transitionValue(200)),
  slideRightSmall: slideFy('-24px', 0, transitionValue(200)),
  slideRightLong: slideFy('-100%', 0, transitionValue(300)),
  noop: slideFy(),
})

export type TransitionPresetName = keyof typeof TRANSITION_PRESETS

const quick = transitionValue(200)

/** What `CssTransition` knows by name. Other names are class names, which the caller's style sheet brings to life. */
export const TRANSITION_CLASSES: Readonly<Record<string, TransitionPreset | undefined>> = Object.freeze({
  fade: TRANSITION_PRESETS.fade,
  'fade-sm': TRANSITION_PRESETS.fadeQuick,
  'fade-xs': fadePreset(transitionValue(100)),
  delay: TRANSITION_PRESETS.delay,
  pop: TRANSITION_PRESETS.pop,
  'pop-fade': TRANSITION_PRESETS.popFade,
  'slide-right-fade': slideFadeFy('100%'),
  'slide-left-fade': slideFadeFy('-100%'),
  'slide-left-fade-md': slideFadeFy('-64px'),
  'slide-left-fade-sm': slideFadeFy('-32px', 0, quick),
  'slide-right': slideFy('-100%'),
  'slide-right-md': slideFy('64px'),
  'slide-right-fade-md': slideFadeFy('64px'),
  'slide-right-fade-sm': slideFadeFy('32px', 0, quick),
  'slide-left': slideFy('100%'),
  'slide-left-md': slideFy('-64px'),
  'slide-top-fade': slideFadeFy(0, '100%'),
  'slide-top': slideFy(0, '100%'),
  'slide-top-fade-md': slideFadeFy(0, '64px'),
  'slide-top-fade-sm': slideFadeFy(0, '32px', quick),
  'slide-bottom': slideFy(0, '-100%'),
  'slide-bottom-fade': slideFadeFy(0, '-100%'),
  'slide-bottom-fade-md': slideFadeFy(0, '-64px'),
  'slide-bottom-fade-sm': slideFadeFy(0, '-32px', quick),
})
