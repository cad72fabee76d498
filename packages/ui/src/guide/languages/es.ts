import type { GuideText } from './ko'

export const es: GuideText = {
  start: {
    title: '¿Qué quieres crear?',
    lead: 'Elige una opción y la petición para la IA aparecerá en el cuadro de mensaje. Cámbiala si quieres y envíala.',
    close: 'Cerrar',
    cards: {
      plan: {
        title: 'Plan de negocio',
        body: 'Convierte una idea de una línea en un plan de una página con clientes, mercado e ingresos',
        prompt:
          'Escribe en un documento un plan de negocio de una página para mi idea. Incluye los clientes, el mercado y cómo gana dinero. La idea: ',
      },
      deck: {
        title: 'Presentación',
        body: 'Crea unas diapositivas con lo que has estudiado o con un tema',
        prompt: 'Haz una presentación de 5 diapositivas sobre este tema: ',
      },
      webpage: {
        title: 'Página web de un proyecto personal',
        body: 'Dibuja una página que presenta tu proyecto',
        prompt:
          'Dibuja en el lienzo un boceto de página web que presente mi proyecto personal. El proyecto: ',
      },
      study: {
        title: 'Sala de estudio',
        body: 'Abre una sala con quienes estudias y deja que @AI prepare el material',
        prompt:
          'Haz una hoja con el calendario de un grupo de estudio de 8 fines de semana. Añade columnas para la lectura y para quien presenta cada semana.',
      },
    },
  },
  tour: {
    next: 'Siguiente',
    done: 'Empezar',
    skip: 'Saltar',
    count: '{n}/{m}',
    steps: {
      'start-cards': {
        title: '¿Qué quieres crear?',
        body: 'Elige una opción y la petición aparecerá en el cuadro de mensaje. Puedes cambiarla antes de enviarla.',
      },
      composer: {
        title: 'Solo tienes que decirlo',
        body: 'Escribe con tus palabras lo que quieres hacer. La IA trabaja en tu PC y tus archivos se quedan en él.',
      },
      'rail-tools': {
        title: 'Los resultados se abren junto al chat',
        body: 'Documentos, presentaciones, hojas, pizarras e imágenes se abren junto al chat. Míralos y di "cambia esto".',
      },
      'approval-card': {
        title: 'Lo arriesgado se pregunta antes',
        body: 'Antes de borrar un archivo o de enviar algo fuera, la IA pregunta con esta tarjeta. Solo sigue si lo permites. En el modo "permitir todo" no pregunta.',
      },
      'team-chat': {
        title: 'Llama a @AI en una sala de equipo',
        body: 'Mientras hablas con tu equipo en una sala, llama a @AI y trabajará con vosotros.',
      },
      settings: {
        title: 'Sigue en el móvil',
        body: 'Conecta este PC a tu cuenta en los ajustes y sigue los mismos chats en la web desde el móvil o la tableta.',
      },
    },
  },
  feature: {
    gotIt: 'Entendido',
    tryIt: 'Probar',
    items: {
      doc: {
        title: 'Documento',
        body: 'La IA escribe planes, informes y actas, y aquí mismo los lees y los corriges.',
        try: 'Resume nuestro servicio en un documento de una página',
      },
      sheet: {
        title: 'Hoja',
        body: 'Crea presupuestos y listas de tareas, y calcula los totales. Puedes descargarlos para Excel.',
        try: 'Haz una hoja con el presupuesto de este mes',
      },
      canvas: {
        title: 'Lienzo',
        body: 'La IA dibuja pantallas, diagramas y carteles junto al chat. Reúne también ideas en la pizarra. Míralos y di "cambia esto".',
        try: 'Dibuja en el lienzo un boceto de página que presente mi proyecto',
      },
      whiteboard: {
        title: 'Pizarra',
        body: 'Reúne y agrupa ideas en notas adhesivas. Luego pide que un grupo se divida en tareas.',
        try: 'Reúne en la pizarra ideas para la próxima reunión',
      },
      slides: {
        title: 'Presentación',
        body: 'Pide una presentación y aquí la corriges, la presentas o la exportas como PDF o PPT.',
        try: 'Haz 5 diapositivas que presenten mi proyecto',
      },
      image: {
        title: 'Imágenes y vídeos',
        body: 'Crea y retoca imágenes publicitarias y miniaturas. Lo que cuesta dinero se pregunta antes.',
        try: 'Haz 3 imágenes que anuncien la apertura de mi tienda',
      },
      rooms: {
        title: 'Sala de equipo',
        body: 'Mientras habláis, llama a @AI y trabajará en la sala. Lo arriesgado se pregunta antes con una tarjeta.',
        try: '@AI haz un borrador de la presentación de esta semana',
      },
      network: {
        title: 'Mis otros PC',
        body: 'Elige un PC arriba en la barra lateral, junto al nombre del producto, y esta pantalla mostrará el Tamo, los proyectos y los chats de ese PC.',
        try: 'Resume lo que estaba haciendo en este PC',
      },
    },
  },
  settings: {
    title: 'Primeros pasos',
    lead: 'Muestra una guía breve cuando usas algo por primera vez.',
    on: 'Mostrar guías',
    reset: 'Ver desde el principio',
    resetDone: 'Volverán a aparecer desde la próxima pantalla',
    local: 'Lo que has visto solo se recuerda en este dispositivo.',
  },
  scenes: {
    founder: {
      title: 'Al preparar un negocio',
      feature: 'Documento',
      benefit: 'Una idea de una línea se convierte en un plan de una página',
      gain: 'No faltan ni los clientes, ni el mercado, ni los ingresos',
      beats: {
        pick: 'Elige "Plan de negocio"',
        send: 'Añade tu idea y envíala',
        result: 'El plan se abre junto al chat',
        edit: 'Léelo y di qué cambiar',
      },
    },
    self: {
      title: 'Al presentar lo aprendido',
      feature: 'Presentación',
      benefit: 'Di un tema y tendrás las diapositivas',
      gain: 'Ensaya en lugar de decorar',
      beats: {
        pick: 'Elige "Presentación"',
        send: 'Añade el tema y envíalo',
        result: 'Las diapositivas se abren junto al chat',
        phone: 'Sigue ensayando en el móvil',
      },
    },
    side: {
      title: 'Al mostrar un proyecto personal',
      feature: 'Lienzo',
      benefit: 'Ves enseguida un boceto de su página',
      gain: 'Decides el aspecto antes de construirla',
      beats: {
        pick: 'Elige "Página web de un proyecto personal"',
        send: 'Describe el proyecto en una línea',
        approve: 'Permite en una tarjeta lo que sale fuera',
        result: 'El boceto se abre junto al chat',
      },
    },
    study: {
      title: 'Al estudiar en grupo',
      feature: 'Sala de equipo',
      benefit: '@AI prepara el material',
      gain: 'El tiempo juntos es para estudiar',
      beats: {
        open: 'Abre una sala de equipo',
        ask: 'Pide a @AI un calendario',
        approve: 'Mira la tarjeta y permítelo',
        result: 'Todos ven la misma hoja',
      },
    },
  },
}
