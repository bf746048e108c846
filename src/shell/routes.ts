/*
 * Maps the application's hash addresses to pages in two layouts: the cover page stands in one, the
 * working pages share the other. Most working pages come from the `features` registry and are
 * looked up by name when their route opens. An address that fits no other route ends at the
 * not-found page, which has no layout around it.
 */
import type { RouteRecordRaw } from 'vue-router'
import { features, type FeaturePage } from './features'
import FrontLayout from './layouts/FrontLayout.vue'
import FrontCoverContent from './start/FrontCoverContent.vue'

function feature(path: string, name: FeaturePage, props = false): RouteRecordRaw {
  // The lookup waits inside the arrow function because this table is built on import, before
  // `startApplication` has filled `features`.
  return { path, name, props, component: () => features.pages[name]() }
}

/** Pages and menus navigate by route name. A page's own parameters are its properties. */
export const appRoutes: RouteRecordRaw[] = [
  {
    path: '/',
    component: FrontLayout,
    children: [{ path: '', name: 'coverContent', component: FrontCoverContent }],
  },
  {
    path: '/',
    component: () => import('./layouts/MainLayout.vue'),
    children: [
      {
        path: '/connection/:connectionType?',
        name: 'connection',
        component: () => import('@/instruments/pages/ConnectionPage.vue'),
        // An omitted optional parameter can arrive as an empty string; `||` makes that undefined
        // too.
        props: ({ params }) => ({ connectionType: params.connectionType || undefined }),
      },
      {
        path: '/virtual',
        name: 'virtual',
        component: () => import('@/instruments/pages/virtual/VirtualInstrumentPage.vue'),
      },
      feature('/ctd', 'CTD'),
      feature('/planning/:step', 'planning', true),
      feature('/testInstrument', 'testInstrument'),
      feature('/diagnostics', 'diagnostics'),
      feature('/downloadData', 'downloadData'),
      feature('/conversion', 'conversion'),
      feature('/maintenance/:maintenance', 'maintenance', true),
      feature('/calibration/:calibration', 'calibration', true),
      feature('/support', 'support'),
      feature('/software', 'software'),
    ],
  },
  { path: '/:catchAll(.*)*', component: () => import('./pages/ErrorNotFound.vue') },
]
