import arrowClockwiseSvg from '@phosphor-icons/core/light/arrow-clockwise-light.svg?raw'
import arrowCounterClockwiseSvg from '@phosphor-icons/core/light/arrow-counter-clockwise-light.svg?raw'
import arrowsClockwiseSvg from '@phosphor-icons/core/light/arrows-clockwise-light.svg?raw'
import bellSvg from '@phosphor-icons/core/light/bell-light.svg?raw'
import calendarBlankSvg from '@phosphor-icons/core/light/calendar-blank-light.svg?raw'
import caretCircleLeftSvg from '@phosphor-icons/core/light/caret-circle-left-light.svg?raw'
import caretCircleRightSvg from '@phosphor-icons/core/light/caret-circle-right-light.svg?raw'
import caretDownSvg from '@phosphor-icons/core/light/caret-down-light.svg?raw'
import caretLeftSvg from '@phosphor-icons/core/light/caret-left-light.svg?raw'
import caretRightSvg from '@phosphor-icons/core/light/caret-right-light.svg?raw'
import caretUpSvg from '@phosphor-icons/core/light/caret-up-light.svg?raw'
import chartLineSvg from '@phosphor-icons/core/light/chart-line-light.svg?raw'
import chatCenteredSvg from '@phosphor-icons/core/light/chat-centered-light.svg?raw'
import checkSvg from '@phosphor-icons/core/light/check-light.svg?raw'
import checkCircleSvg from '@phosphor-icons/core/light/check-circle-light.svg?raw'
import clipboardSvg from '@phosphor-icons/core/light/clipboard-light.svg?raw'
import clockSvg from '@phosphor-icons/core/light/clock-light.svg?raw'
import copySvg from '@phosphor-icons/core/light/copy-light.svg?raw'
import cpuSvg from '@phosphor-icons/core/light/cpu-light.svg?raw'
import downloadSimpleSvg from '@phosphor-icons/core/light/download-simple-light.svg?raw'
import exportSvg from '@phosphor-icons/core/light/export-light.svg?raw'
import eyeSvg from '@phosphor-icons/core/light/eye-light.svg?raw'
import fileArrowDownSvg from '@phosphor-icons/core/light/file-arrow-down-light.svg?raw'
import fileTextSvg from '@phosphor-icons/core/light/file-text-light.svg?raw'
import folderOpenSvg from '@phosphor-icons/core/light/folder-open-light.svg?raw'
import folderSimpleSvg from '@phosphor-icons/core/light/folder-simple-light.svg?raw'
import gearSvg from '@phosphor-icons/core/light/gear-light.svg?raw'
import gogglesSvg from '@phosphor-icons/core/light/goggles-light.svg?raw'
import handshakeSvg from '@phosphor-icons/core/light/handshake-light.svg?raw'
import infoSvg from '@phosphor-icons/core/light/info-light.svg?raw'
import linkSimpleSvg from '@phosphor-icons/core/light/link-simple-light.svg?raw'
import listBulletsSvg from '@phosphor-icons/core/light/list-bullets-light.svg?raw'
import lockSimpleSvg from '@phosphor-icons/core/light/lock-simple-light.svg?raw'
import magnifyingGlassSvg from '@phosphor-icons/core/light/magnifying-glass-light.svg?raw'
import pauseSvg from '@phosphor-icons/core/light/pause-light.svg?raw'
import playSvg from '@phosphor-icons/core/light/play-light.svg?raw'
import plugSvg from '@phosphor-icons/core/light/plug-light.svg?raw'
import plugsSvg from '@phosphor-icons/core/light/plugs-light.svg?raw'
import questionSvg from '@phosphor-icons/core/light/question-light.svg?raw'
import slidersHorizontalSvg from '@phosphor-icons/core/light/sliders-horizontal-light.svg?raw'
import stethoscopeSvg from '@phosphor-icons/core/light/stethoscope-light.svg?raw'
import terminalWindowSvg from '@phosphor-icons/core/light/terminal-window-light.svg?raw'
import thermometerSimpleSvg from '@phosphor-icons/core/light/thermometer-simple-light.svg?raw'
import trashSvg from '@phosphor-icons/core/light/trash-light.svg?raw'
import warningSvg from '@phosphor-icons/core/light/warning-light.svg?raw'
import warningCircleSvg from '@phosphor-icons/core/light/warning-circle-light.svg?raw'
import waveSineSvg from '@phosphor-icons/core/light/wave-sine-light.svg?raw'
import waveformSvg from '@phosphor-icons/core/light/waveform-light.svg?raw'
import wrenchSvg from '@phosphor-icons/core/light/wrench-light.svg?raw'
import xSvg from '@phosphor-icons/core/light/x-light.svg?raw'
import xCircleSvg from '@phosphor-icons/core/light/x-circle-light.svg?raw'

/**
 * Glyphs by the names of the thin line icon font ("fa-thin fa-bell"), drawn from a free set of the same style. Its light
 * weight is taken: the thin one is 0.6 px wide at 20 px and fades.
 */
const glyphs: Record<string, string> = {
  'angle-up': glyph(caretUpSvg),
  'angle-down': glyph(caretDownSvg),
  'angle-left': glyph(caretLeftSvg),
  'angle-right': glyph(caretRightSvg),
  'arrow-rotate-left': glyph(arrowCounterClockwiseSvg),
  'arrow-rotate-right': glyph(arrowClockwiseSvg),
  'arrows-rotate': glyph(arrowsClockwiseSvg),
  bell: glyph(bellSvg),
  calendar: glyph(calendarBlankSvg),
  'chart-line': glyph(chartLineSvg),
  check: glyph(checkSvg),
  'chevron-down': glyph(caretDownSvg),
  'chevron-left': glyph(caretLeftSvg),
  'chevron-right': glyph(caretRightSvg),
  'chevron-up': glyph(caretUpSvg),
  'circle-check': glyph(checkCircleSvg),
  'circle-chevron-left': glyph(caretCircleLeftSvg),
  'circle-chevron-right': glyph(caretCircleRightSvg),
  'circle-exclamation': glyph(warningCircleSvg),
  'circle-info': glyph(infoSvg),
  'circle-question': glyph(questionSvg),
  'circle-xmark': glyph(xCircleSvg),
  clock: glyph(clockSvg),
  copy: glyph(copySvg),
  download: glyph(downloadSimpleSvg),
  'exclamation-triangle': glyph(warningSvg),
  eye: glyph(eyeSvg),
  'file-arrow-down': glyph(fileArrowDownSvg),
  'file-export': glyph(exportSvg),
  'file-lines': glyph(fileTextSvg),
  folder: glyph(folderSimpleSvg),
  'folder-open': glyph(folderOpenSvg),
  gear: glyph(gearSvg),
  'head-side-goggles': glyph(gogglesSvg),
  'info-circle': glyph(infoSvg),
  link: glyph(linkSimpleSvg),
  list: glyph(listBulletsSvg),
  lock: glyph(lockSimpleSvg),
  'magnifying-glass': glyph(magnifyingGlassSvg),
  microchip: glyph(cpuSvg),
  pause: glyph(pauseSvg),
  play: glyph(playSvg),
  plug: glyph(plugSvg),
  'plug-circle-xmark': glyph(plugsSvg),
  'rectangle-terminal': glyph(terminalWindowSvg),
  'screwdriver-wrench': glyph(wrenchSvg),
  sliders: glyph(slidersHorizontalSvg),
  stethoscope: glyph(stethoscopeSvg),
  'temperature-three-quarters': glyph(thermometerSimpleSvg),
  trash: glyph(trashSvg),
  'triangle-exclamation': glyph(warningSvg),
  'wave-sine': glyph(waveSineSvg),
  waveform: glyph(waveformSvg),
  xmark: glyph(xSvg),
  'clipboard-question': glyph(clipboardSvg) + line('M103 126a25 25 0 1 1 34 23c-6 3-9 7-9 13') + line('M128 188v1', 15),
  'comment-question':
    glyph(chatCenteredSvg) + line('M103 104a25 25 0 1 1 34 23c-6 3-9 7-9 13') + line('M128 164v1', 15),
  'handshake-slash': glyph(handshakeSvg) + line('M40 32L216 224'),
  'head-side-goggles-circle-xmark': glyph(gogglesSvg) + line('M196 188l40 40M236 188l-40 40'),
  'water-arrow-down': line('M128 24v112M88 96l40 40l40-40') + line('M28 186c34-26 66-26 100 0s66 26 100 0'),
}

export const fontIconNames = Object.keys(glyphs)

const missing = new Set<string>()

/** For the toolkit's `iconMapFn`: the drawing of an icon font name; other names are the toolkit's own. */
export function mapIcon(name: string): { icon: string } | undefined {
  const match = /^(?:fa-thin|fa-light|fak) fa-(?:light-)?(.+)$/.exec(name)
  if (!match) return undefined
  const paths = glyphs[match[1]]
  if (paths) return { icon: `${paths.slice(2)}|0 0 256 256` }
  if (!missing.has(name)) console.warn(`No drawing for the icon "${name}"`)
  missing.add(name)
  return undefined
}

// The toolkit's notation: paths are joined by "&&", and a path's style follows "@@".
function glyph(svg: string) {
  return Array.from(svg.matchAll(/ d="([^"]+)"/g), ([, path]) => `&&${path}`).join('')
}

function line(path: string, width = 12) {
  return `&&${path}@@fill:none;stroke:currentColor;stroke-width:${width};stroke-linecap:round;stroke-linejoin:round`
}
