/** All style sheets in their order: icon and text fonts, the toolkit's, and the application's own on top. */
import '@quasar/extras/material-icons/material-icons.css'
import '@fontsource-variable/inter/wght.css'
import 'quasar/src/css/index.sass'
import './theme.css'
