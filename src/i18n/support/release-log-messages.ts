/*
 * Builds two tables from one set of rows, so that both show the same wording. One has all seven
 * languages and an extra text for the dialog; the other has the five of the component library and
 * is merged into the global messages.
 */
import { defineMessages, defineTvMessages } from '../messages'

/**
 * Has no type of its own; a missing translation is reported where the rows are passed to
 * `defineMessages`. The two `contactUsForFeedback` texts are halves of one sentence with a name
 * between them, so change them together and read them joined in each language.
 */
const rows = {
  releaseLog: { en: 'Release Log', de: 'Versionshinweise', fr: 'Notes de version', es: 'Notas de la versión', pt: 'Notas de versão', ja: 'リリースノート', zh: '版本说明' },
  whatsNewIn: { en: "What's New in", de: 'Neu in', fr: 'Nouveautés de', es: 'Novedades de', pt: 'Novidades do', ja: '新機能：', zh: '新功能：' },
  welcomeVersion: {
    en: 'Welcome to version',
    de: 'Willkommen bei Version',
    fr: 'Bienvenue dans la version',
    es: 'Le damos la bienvenida a la versión',
    pt: 'Boas-vindas à versão',
    ja: 'ようこそ、バージョン',
    zh: '欢迎使用版本',
  },
  findReleaseLog: {
    en: 'You can always find the release log on the Software > About page.',
    de: 'Die Versionshinweise finden Sie jederzeit unter Software > Info.',
    fr: 'Les notes de version restent disponibles sous Logiciel > À propos.',
    es: 'Las notas de la versión están siempre en Software > Acerca de.',
    pt: 'As notas de versão estão sempre em Software > Sobre.',
    ja: 'リリースノートは「ソフトウェア > 情報」でいつでも確認できます。',
    zh: '您随时可以在“软件 > 关于”页面查看版本说明。',
  },
  weValueFeedback: {
    en: 'We Value Your Feedback!',
    de: 'Ihre Meinung ist uns wichtig!',
    fr: 'Votre avis compte !',
    es: '¡Valoramos su opinión!',
    pt: 'Sua opinião é importante!',
    ja: 'ご意見をお聞かせください',
    zh: '我们重视您的反馈！',
  },
  contactUsForFeedbackPt1: {
    en: 'If you have feature suggestions or any feedback, please visit our',
    de: 'Wenn Sie Vorschläge oder Anmerkungen haben, besuchen Sie unser',
    fr: 'Pour toute suggestion ou remarque, rendez-vous dans notre',
    es: 'Si tiene sugerencias o comentarios, visite nuestro',
    pt: 'Se tiver sugestões ou comentários, visite a nossa',
    ja: '機能のご提案やご意見がありましたら、',
    zh: '如果您有功能建议或任何反馈，请访问我们的',
  },
  contactUsForFeedbackPt2: {
    en: 'to share your thoughts with us. Your input helps us improve and enhance your experience!',
    de: 'und teilen Sie sie uns mit. Ihre Rückmeldung hilft uns, die Anwendung zu verbessern!',
    fr: 'pour nous en faire part. Vos retours nous aident à améliorer l’application !',
    es: 'para compartirlos con nosotros. ¡Su opinión nos ayuda a mejorar!',
    pt: 'para compartilhá-los conosco. Sua contribuição nos ajuda a melhorar!',
    ja: 'までお寄せください。今後の改善に役立てます。',
    zh: '与我们分享。您的意见将帮助我们不断改进！',
  },
}

/**
 * `supportCenter` fits between the two halves: "please visit our", "Support Center", "to share
 * your thoughts". It is missing from the shared table.
 */
export const releaseLogDialogMessages = defineMessages({
  supportCenter: { en: 'Support Center', de: 'Support-Center', fr: 'centre d’assistance', es: 'Centro de soporte', pt: 'Central de suporte', ja: 'サポートセンター', zh: '支持中心' },
  ...rows,
})

/**
 * German and French are allowed here because a variable, unlike a literal, isn't checked for
 * surplus properties. `buildTable` then copies just the five languages, so with German active
 * `releaseLog` reads "Release Log".
 */
export const sharedReleaseLogMessages = defineTvMessages(rows)
