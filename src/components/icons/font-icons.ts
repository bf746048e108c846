import anchorSvg from '@phosphor-icons/core/light/anchor-light.svg?raw'
import arrowClockwiseSvg from '@phosphor-icons/core/light/arrow-clockwise-light.svg?raw'
import arrowCounterClockwiseSvg from '@phosphor-icons/core/light/arrow-counter-clockwise-light.svg?raw'
import arrowDownSvg from '@phosphor-icons/core/light/arrow-down-light.svg?raw'
import arrowLeftSvg from '@phosphor-icons/core/light/arrow-left-light.svg?raw'
import arrowRightSvg from '@phosphor-icons/core/light/arrow-right-light.svg?raw'
import arrowSquareOutSvg from '@phosphor-icons/core/light/arrow-square-out-light.svg?raw'
import arrowUpSvg from '@phosphor-icons/core/light/arrow-up-light.svg?raw'
import arrowsClockwiseSvg from '@phosphor-icons/core/light/arrows-clockwise-light.svg?raw'
import arrowsOutSvg from '@phosphor-icons/core/light/arrows-out-light.svg?raw'
import bellSvg from '@phosphor-icons/core/light/bell-light.svg?raw'
import bookOpenSvg from '@phosphor-icons/core/light/book-open-light.svg?raw'
import broadcastSvg from '@phosphor-icons/core/light/broadcast-light.svg?raw'
import bugSvg from '@phosphor-icons/core/light/bug-light.svg?raw'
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
import cloudArrowDownSvg from '@phosphor-icons/core/light/cloud-arrow-down-light.svg?raw'
import compassSvg from '@phosphor-icons/core/light/compass-light.svg?raw'
import copySvg from '@phosphor-icons/core/light/copy-light.svg?raw'
import cpuSvg from '@phosphor-icons/core/light/cpu-light.svg?raw'
import downloadSimpleSvg from '@phosphor-icons/core/light/download-simple-light.svg?raw'
import dropSvg from '@phosphor-icons/core/light/drop-light.svg?raw'
import envelopeSimpleSvg from '@phosphor-icons/core/light/envelope-simple-light.svg?raw'
import eraserSvg from '@phosphor-icons/core/light/eraser-light.svg?raw'
import exportSvg from '@phosphor-icons/core/light/export-light.svg?raw'
import eyeSvg from '@phosphor-icons/core/light/eye-light.svg?raw'
import eyeSlashSvg from '@phosphor-icons/core/light/eye-slash-light.svg?raw'
import fileSvg from '@phosphor-icons/core/light/file-light.svg?raw'
import fileArrowDownSvg from '@phosphor-icons/core/light/file-arrow-down-light.svg?raw'
import fileArrowUpSvg from '@phosphor-icons/core/light/file-arrow-up-light.svg?raw'
import fileTextSvg from '@phosphor-icons/core/light/file-text-light.svg?raw'
import floppyDiskSvg from '@phosphor-icons/core/light/floppy-disk-light.svg?raw'
import folderOpenSvg from '@phosphor-icons/core/light/folder-open-light.svg?raw'
import folderSimpleSvg from '@phosphor-icons/core/light/folder-simple-light.svg?raw'
import funnelSvg from '@phosphor-icons/core/light/funnel-light.svg?raw'
import gaugeSvg from '@phosphor-icons/core/light/gauge-light.svg?raw'
import gearSvg from '@phosphor-icons/core/light/gear-light.svg?raw'
import gogglesSvg from '@phosphor-icons/core/light/goggles-light.svg?raw'
import handshakeSvg from '@phosphor-icons/core/light/handshake-light.svg?raw'
import infoSvg from '@phosphor-icons/core/light/info-light.svg?raw'
import linkSimpleSvg from '@phosphor-icons/core/light/link-simple-light.svg?raw'
import listBulletsSvg from '@phosphor-icons/core/light/list-bullets-light.svg?raw'
import lockSimpleSvg from '@phosphor-icons/core/light/lock-simple-light.svg?raw'
import magnifyingGlassSvg from '@phosphor-icons/core/light/magnifying-glass-light.svg?raw'
import mapPinSvg from '@phosphor-icons/core/light/map-pin-light.svg?raw'
import minusSvg from '@phosphor-icons/core/light/minus-light.svg?raw'
import networkSvg from '@phosphor-icons/core/light/network-light.svg?raw'
import pauseSvg from '@phosphor-icons/core/light/pause-light.svg?raw'
import pencilSimpleSvg from '@phosphor-icons/core/light/pencil-simple-light.svg?raw'
import playSvg from '@phosphor-icons/core/light/play-light.svg?raw'
import plugSvg from '@phosphor-icons/core/light/plug-light.svg?raw'
import plugsSvg from '@phosphor-icons/core/light/plugs-light.svg?raw'
import plusSvg from '@phosphor-icons/core/light/plus-light.svg?raw'
import powerSvg from '@phosphor-icons/core/light/power-light.svg?raw'
import printerSvg from '@phosphor-icons/core/light/printer-light.svg?raw'
import questionSvg from '@phosphor-icons/core/light/question-light.svg?raw'
import slidersHorizontalSvg from '@phosphor-icons/core/light/sliders-horizontal-light.svg?raw'
import stackSvg from '@phosphor-icons/core/light/stack-light.svg?raw'
import stethoscopeSvg from '@phosphor-icons/core/light/stethoscope-light.svg?raw'
import stopSvg from '@phosphor-icons/core/light/stop-light.svg?raw'
import tableSvg from '@phosphor-icons/core/light/table-light.svg?raw'
import terminalWindowSvg from '@phosphor-icons/core/light/terminal-window-light.svg?raw'
import thermometerSimpleSvg from '@phosphor-icons/core/light/thermometer-simple-light.svg?raw'
import trashSvg from '@phosphor-icons/core/light/trash-light.svg?raw'
import uploadSimpleSvg from '@phosphor-icons/core/light/upload-simple-light.svg?raw'
import warningSvg from '@phosphor-icons/core/light/warning-light.svg?raw'
import warningCircleSvg from '@phosphor-icons/core/light/warning-circle-light.svg?raw'
import waveSineSvg from '@phosphor-icons/core/light/wave-sine-light.svg?raw'
import waveformSvg from '@phosphor-icons/core/light/waveform-light.svg?raw'
import wifiHighSvg from '@phosphor-icons/core/light/wifi-high-light.svg?raw'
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
  anchor: glyph(anchorSvg),
  'arrow-down': glyph(arrowDownSvg),
  'arrow-left': glyph(arrowLeftSvg),
  'arrow-right': glyph(arrowRightSvg),
  'arrow-rotate-left': glyph(arrowCounterClockwiseSvg),
  'arrow-rotate-right': glyph(arrowClockwiseSvg),
  'arrow-up': glyph(arrowUpSvg),
  'arrow-up-right-from-square': glyph(arrowSquareOutSvg),
  'arrows-rotate': glyph(arrowsClockwiseSvg),
  bell: glyph(bellSvg),
  'book-open': glyph(bookOpenSvg),
  bug: glyph(bugSvg),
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
  'cloud-arrow-down': glyph(cloudArrowDownSvg),
  compass: glyph(compassSvg),
  copy: glyph(copySvg),
  download: glyph(downloadSimpleSvg),
  droplet: glyph(dropSvg),
  envelope: glyph(envelopeSimpleSvg),
  eraser: glyph(eraserSvg),
  ethernet: glyph(networkSvg),
  'exclamation-triangle': glyph(warningSvg),
  expand: glyph(arrowsOutSvg),
  eye: glyph(eyeSvg),
  'eye-slash': glyph(eyeSlashSvg),
  file: glyph(fileSvg),
  'file-arrow-down': glyph(fileArrowDownSvg),
  'file-arrow-up': glyph(fileArrowUpSvg),
  'file-export': glyph(exportSvg),
  'file-lines': glyph(fileTextSvg),
  filter: glyph(funnelSvg),
  'floppy-disk': glyph(floppyDiskSvg),
  folder: glyph(folderSimpleSvg),
  'folder-open': glyph(folderOpenSvg),
  gauge: glyph(gaugeSvg),
  gear: glyph(gearSvg),
  'head-side-goggles': glyph(gogglesSvg),
  'info-circle': glyph(infoSvg),
  'layer-group': glyph(stackSvg),
  link: glyph(linkSimpleSvg),
  list: glyph(listBulletsSvg),
  'location-dot': glyph(mapPinSvg),
  lock: glyph(lockSimpleSvg),
  'magnifying-glass': glyph(magnifyingGlassSvg),
  microchip: glyph(cpuSvg),
  minus: glyph(minusSvg),
  pause: glyph(pauseSvg),
  pen: glyph(pencilSimpleSvg),
  play: glyph(playSvg),
  plug: glyph(plugSvg),
  'plug-circle-xmark': glyph(plugsSvg),
  plus: glyph(plusSvg),
  'power-off': glyph(powerSvg),
  print: glyph(printerSvg),
  'rectangle-terminal': glyph(terminalWindowSvg),
  'satellite-dish': glyph(broadcastSvg),
  'screwdriver-wrench': glyph(wrenchSvg),
  sliders: glyph(slidersHorizontalSvg),
  stethoscope: glyph(stethoscopeSvg),
  stop: glyph(stopSvg),
  table: glyph(tableSvg),
  'temperature-three-quarters': glyph(thermometerSimpleSvg),
  terminal: glyph(terminalWindowSvg),
  trash: glyph(trashSvg),
  'triangle-exclamation': glyph(warningSvg),
  upload: glyph(uploadSimpleSvg),
  'wave-sine': glyph(waveSineSvg),
  waveform: glyph(waveformSvg),
  'waveform-lines': glyph(waveformSvg),
  wifi: glyph(wifiHighSvg),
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
