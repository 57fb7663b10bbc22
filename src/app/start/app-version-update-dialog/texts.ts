import type { Culture } from '../../translations/languages';

interface Texts {
  title: string;
  text: string;
  allowButtonText?: string;
}

/** The default texts, for retailers that have none of their own. */
export const TEXTS: Record<Culture, Texts> = {
  en: {
    title: 'Update required',
    text: "Hey there! It's time to update your app for a better experience. Get the latest version now to enjoy new features, faster performance, and increased security.",
    allowButtonText: 'Update now',
  },
  he: {
    title: 'קיים עדכון אפליקציה',
    text: 'מומלץ להתקין את העדכון החדש לשיפור הביצועים, האבטחה וחוויית הקנייה באפליקציה.',
    allowButtonText: 'עדכן כעת',
  },
  es: {
    title: 'Actualización necesaria',
    text: '¡Hola! Debes actualizar tu aplicación para que podamos brindarte una mejor experiencia. Descarga la versión más reciente para disfrutar de nuevas funciones, un rendimiento más rápido y mayor seguridad.',
  },
  ru: {
    title: 'Требуется обновление',
    text: 'Привет! Пора обновить ваше приложение, чтобы оно работало еще лучше. Установите последнюю версию и наслаждайтесь новыми функциями, более быстрой работой и повышенной безопасностью.',
  },
  fr: {
    title: 'Mise à jour requise.',
    text: "Salut! Il est temps de mettre à jour votre application pour une meilleure expérience. Obtenez la dernière version maintenant pour bénéficier de nouvelles fonctionnalités, de meilleures performances et d'une plus grande sécurité.",
  },
  ar: {
    title: 'يُرجى تحديث التطبيق',
    text: 'مرحبًا بكم! حان الوقت لتحديث تطبيقك للحصول على تجربة أفضل. احصل على أحدث إصدار الآن للاستمتاع بالميزات الجديدة والأداء الأسرع والأمان المعزّز.',
  },
};
