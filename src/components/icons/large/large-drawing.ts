/*
 * Builds line drawings on a 512 grid; 22 units there equal about 1 on a 24 grid.
 */
import { h, type FunctionalComponent } from 'vue'

export function largeDrawing(...paths: string[]): FunctionalComponent {
  const lines = paths.map(d => ({ d, 'stroke-width': 22 }))
  return () =>
    h(
      'svg',
      { class: 'svg-icon fit', viewBox: '0 0 512 512', 'aria-hidden': 'true' },
      lines.map(line => h('path', line)),
    )
}
